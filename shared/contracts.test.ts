import { describe, expect, expectTypeOf, test } from 'vitest';
import type { z } from 'zod';
import {
  type Channel,
  type ChannelInput,
  type ChannelOutput,
  type ChannelReply,
  type ChannelRequest,
  contracts,
} from './contracts';

/** For each channel a request that passes, one that is refused, and an answer with all its fields. */
type Samples = {
  [C in Channel]: [accepted: ChannelInput<C>, refused: unknown, answer: ChannelReply<C>];
};

const extraKey = { x: 1 };
const ok = { ok: true } as const;
const sessionId = '20260101T090000-0a1b2c';
const of = { sessionId };
const noSession = { sessionId: '' };
const at = '2026-01-01T09:00:00.000Z';
const bytes = new ArrayBuffer(4);
const text = (length: number) => 'a'.repeat(length);
const generation = { providerName: 'ollama', modelUsed: 'gemma4', durationMs: 12.5 };

const stats = { count: 2, bytes: 320_000 };
const session = {
  session: {
    schemaVersion: 1,
    id: sessionId,
    title: 'Stand-up',
    startedAt: at,
    status: 'ready',
    sources: ['mic', 'screenshots'],
    producedBy: 'orbelo@0.1.0',
    space: 'business',
  },
  path: '/data/sessions/a',
  mic: stats,
  systemAudio: stats,
  screenshots: stats,
  video: stats,
  firstScreenshotPath: null,
  thumbnailPath: 'thumbnail.jpg?v=1',
} satisfies ChannelReply<'sessions:get'>;

const settings = {
  schemaVersion: 1,
  setupComplete: true,
  languages: ['en', 'nb'],
  whisperModel: 'large-v3-turbo-q5_0',
  llm: { provider: 'ollama', ollamaModel: 'gemma4:latest' },
} satisfies ChannelReply<'settings:get'>;

const started = {
  id: sessionId,
  path: '/data/a',
  systemAudio: false,
  screenshots: true,
  camera: false,
};
const point = { x: 0, y: 1 };
const inScreenshot = { ...of, screenshotPath: 'screenshots/000042.jpg', ...point };
const inImage = { jpegBase64: '/9j/', ...point };
const box = { box: { x: 0.1, y: 0.2, w: 0.3, h: 0.4 } };

const entry = { id: 'e1', term: 'Brønnøysund', aliases: [], createdAt: 1, updatedAt: 2 };
const task = {
  id: 't0',
  title: 'Book the room',
  assignee: 'Kari',
  deadline: '2026-01-09',
  notes: 'The large one',
  sources: ['u3'],
  reviewed: false,
  done: true,
};
const decision = { id: 'd0', text: 'We ship', rationale: 'Ready', sources: ['u4'], reviewed: true };
const seededMention = {
  id: 'm0',
  kind: 'organization' as const,
  name: 'Acme',
  aliases: ['Acme Ltd'],
  sources: ['u5'],
  reviewed: false,
  dismissed: false,
  personId: 'p1',
};
const mention = { ...seededMention, organisationId: 'o1', projectId: 'pr1' };
const videoNote = { id: 'n1', seekSec: 3.5, text: 'Look here', createdAt: at, updatedAt: at };

const lens = {
  id: 'student',
  name: 'Student',
  artifactTypeIds: ['summary'],
  prompts: { summary: { system: 's', user: 'u' } },
  color: 'sky' as const,
  createdAt: at,
};
const extraction = { id: 'primary', lensId: 'student', createdAt: at, updatedAt: at };
const reading = { ...of, extractionId: 'primary' };
const item = { id: 'a0', fields: { front: 'Q', back: 'A' }, sources: ['u1'], reviewed: false };

const folder = {
  id: 'f0',
  name: 'Physics',
  kind: 'manual' as const,
  space: 'study' as const,
  sessionIds: [sessionId],
  parentId: null,
};
const semantic = {
  enabled: true,
  model: 'embeddinggemma',
  available: true,
  modelInstalled: false,
  embedded: 3,
  total: 9,
  embedding: true,
};

const record = {
  id: 'p1',
  name: 'Kari',
  aliases: ['KN'],
  notes: 'n',
  createdAt: at,
  updatedAt: at,
};
const person = { ...record, photoFile: 'p1-x.jpg', email: 'kari@example.org' };
const mentionedIn = {
  sessionId,
  sessionTitle: 'Stand-up',
  startedAt: at,
  status: 'ready' as const,
};
const personMention = {
  ...mentionedIn,
  mentionId: 'm0',
  name: 'Kari',
  aliases: ['KN'],
  sources: ['u1'],
  dismissed: true,
};
const relation = {
  id: 'r0',
  type: 'works_at',
  aKind: 'person' as const,
  aId: 'p1',
  bKind: 'organisation' as const,
  bId: 'o1',
  properties: { role: 'CTO' },
  createdAt: at,
};
const enriched = {
  relation,
  otherKind: 'organisation' as const,
  otherId: 'o1',
  otherName: 'Acme',
  reversed: false,
  sharedSessions: 2,
};
const relationType = {
  id: 'works_at',
  name: 'Works at',
  forwardVerb: 'works at',
  inverseVerb: 'employs',
  aKind: 'person' as const,
  bKind: 'organisation' as const,
  properties: [],
  color: 'sky' as const,
};

const gamification = {
  xpGained: 5,
  totalXp: 55,
  level: 2,
  rankKey: 'novice',
  unlockedBadges: ['first-card'],
  questsCompleted: [],
  streak: { current: 1, longest: 1, changed: true },
  dailyGoalReached: false,
};
const profile = {
  schemaVersion: 2,
  totalXp: 55,
  streak: { current: 1, longest: 1, lastStudyDay: null, freezes: 0 },
  badges: { 'first-card': at },
  dailyGoal: 50,
  quests: { day: '2026-01-01', items: [] },
  todayStats: {
    day: '2026-01-01',
    xpEarned: 55,
    cardsReviewed: 1,
    quizzesCompleted: 0,
    perfectQuizzes: 0,
    easyRatings: 0,
    firstOfDayAwarded: true,
    goalAwarded: true,
  },
  weekStats: { week: '2026-W01', xpEarned: 55 },
  lifetime: { cardsReviewed: 1, quizzesCompleted: 0 },
  goalDaysHit: 1,
} satisfies ChannelReply<'gamification:profile'>;
const card = { front: 'Q', back: 'A' };
const itemKey = 'primary/flashcards/a0';
const deck = { folderId: 'f0', sessionId, cardCount: 12, gamification };
const question = {
  id: 'q0',
  kind: 'mcq' as const,
  question: 'Which?',
  options: ['a', 'b', 'c', 'd'],
  correctIndex: 3,
};
const questions = { ...generation, questions: [question] };
const quizRun = {
  id: 'a1',
  lensId: 'student',
  startedAt: at,
  completedAt: at,
  endless: false,
  questionCount: 1,
  correct: 1,
  total: 1,
  scorePct: 100,
};
const answers = [{ question, userAnswer: 'd', scorePct: 100, verdict: 'correct' as const }];
const attempt = { ...quizRun, scope: 'session' as const, ...reading, answers };
const saved = { ok: true as const, gamification };

const lesson = { sessionId, folderId: '', title: 'Optics', cardCount: 3, duplicateOf: sessionId };
const meta = {
  shareId: 's',
  title: 'Optics',
  language: null,
  sender: null,
  senderName: null,
  message: null,
  bytes: 9,
  sha256: null,
  includesAudio: true,
  createdAt: null,
  expiresAt: null,
};
const ranking = {
  ok: true as const,
  ranking: {
    code: 'ABCD',
    name: 'Class',
    week: '',
    entries: [{ displayName: 'Kari', xp: 5, streak: 1, isMe: true }],
  },
};

const samples: Samples = {
  'app:getInfo': [
    {},
    extraKey,
    {
      appVersion: '0.1.0',
      buildDate: at,
      platform: 'linux',
      arch: 'x64',
      versions: { shell: '1', browserEngine: '2', scriptRuntime: '3' },
      paths: { userData: '/data' },
      edition: 'orbelo',
      capabilities: {
        cloudAi: true,
        contentSync: true,
        mediaUpload: true,
        emailSummaryToSelf: true,
        shareLinks: true,
        social: true,
      },
    },
  ],
  'app:ping': [{ message: text(1024) }, { message: text(1025) }, { echo: 'a', receivedAt: 1 }],
  'permissions:getStatus': [
    {},
    extraKey,
    { microphone: 'granted', screen: 'denied', accessibility: 'unsupported' },
  ],
  'permissions:request': [
    { kind: 'screen' },
    { kind: 'camera' },
    { kind: 'screen', status: 'not-determined' },
  ],
  'permissions:openSettings': [{ kind: 'microphone' }, {}, {}],
  'permissions:relaunch': [{}, extraKey, {}],
  'settings:get': [{}, extraKey, settings],
  'settings:set': [settings, { ...settings, languages: [] }, settings],
  'locale:suggest': [{}, extraKey, { languages: ['nb'] }],
  'dialog:openMedia': [{}, extraKey, { filePath: null }],
  'dialog:openDocument': [{}, null, { filePath: '/a.pdf' }],
  'dialog:openAnkiDeck': [{}, null, { filePath: '/a.apkg' }],
  'dialog:openLesson': [{ kind: 'folder' }, { kind: 'zip' }, { filePath: '/a' }],
  'ui:setSessionContext': [{ open: true }, {}, {}],
  'ui:setZoomFactor': [{ factor: 0.25 }, { factor: 3.5 }, { factor: 2 }],
  'ui:getZoomFactor': [{}, extraKey, { factor: 1 }],
  'update:status': [{}, extraKey, { kind: 'downloading', version: '2', percent: 100 }],
  'update:check': [{}, extraKey, {}],
  'update:download': [{}, extraKey, {}],
  'update:install': [{}, extraKey, {}],

  'ai:ping': [{}, extraKey, { pid: 7, uptimeMs: 0.5 }],
  'ai:echo': [{ text: 'hei' }, { text: '' }, { text: 'hei', at: 1 }],
  'ai:chat': [
    { messages: [{ role: 'user', content: 'hei' }], temperature: 0, maxOutputTokens: 8192 },
    { messages: [{ role: 'system', content: 'hei' }] },
    { text: 'hei', providerName: 'ollama', modelUsed: 'm', inputTokens: 1, outputTokens: 0 },
  ],
  'ai:status': [{}, extraKey, { configured: false, provider: 'mock' }],
  'llm:getConfig': [
    {},
    extraKey,
    {
      provider: 'openai',
      openaiKeySet: true,
      openaiBaseUrl: 'https://a',
      openaiModel: 'm',
      ollamaUrl: 'http://b',
      ollamaModel: 'n',
      ollamaThinking: true,
      cloudTokenPresent: false,
      secureStorageAvailable: true,
    },
  ],
  'llm:setConfig': [
    { provider: 'openai', openaiApiKey: null, ollamaThinking: null },
    { provider: 'anthropic' },
    { providerName: 'openai' },
  ],
  'llm:test': [
    {},
    extraKey,
    { ok: false, providerName: 'a', modelUsed: 'b', sample: 'c', error: 'd' },
  ],
  'llm:ollamaListModels': [
    {},
    { url: 1 },
    { reachable: true, models: [{ name: 'm', sizeBytes: 5 }, { name: 'n' }], error: 'e' },
  ],
  'llm:ollamaPull': [{ name: 'm' }, { name: text(257) }, { ok: false, error: 'e' }],
  'ollamaCuda:status': [{}, extraKey, { state: 'available', approxBytes: 1 }],
  'ollamaCuda:download': [{}, extraKey, {}],
  'ollamaCuda:cancelDownload': [{}, extraKey, {}],
  'whisper:listInstalledModels': [{}, extraKey, { models: [{ id: 'medium', bytes: 5 }] }],
  'whisper:downloadModel': [{ id: 'medium' }, { id: 'huge' }, { id: 'medium', bytes: 0 }],
  'whisper:deleteModel': [{ id: 'medium' }, { id: 'openai_whisper-tiny' }, {}],
  'whisper:cancelDownload': [{ id: 'medium' }, {}, {}],
  'whisper:revealLastErrorLog': [{}, extraKey, { revealed: false, path: null }],
  'whisperkit:status': [
    {},
    extraKey,
    { installed: true, binaryPath: '/bin/w', models: ['openai_whisper-tiny'] },
  ],
  'whisperkit:downloadModel': [{ id: 'openai_whisper-tiny' }, { id: 'medium' }, {}],
  'whisperkit:deleteModel': [{ id: 'openai_whisper-tiny' }, { id: 'medium' }, {}],

  'recording:startSession': [
    {
      title: text(512),
      screenshotIntervalSec: 0.5,
      screenshotMaxWidth: 7680,
      autoStopSec: 86_400,
      afterStop: { transcribe: true, summarize: true, extract: false },
    },
    { title: 'a', afterStop: { transcribe: true, summarize: true } },
    started,
  ],
  'recording:activeSession': [{}, extraKey, { sessionId: null }],
  'recording:systemAudioSupported': [{}, extraKey, { supported: false }],
  'recording:listSources': [
    {},
    extraKey,
    { sources: [{ id: 'screen:0', name: 'Screen', kind: 'screen', thumbnailDataUrl: 'data:' }] },
  ],
  'recording:switchSource': [
    { sourceId: null },
    {},
    { ok: false, sourceId: null, reason: 'no recording' },
  ],
  'recording:cancelCaptureFallback': [{}, extraKey, { ok: false, reason: 'nothing pending' }],
  'recording:pause': [of, noSession, { status: 'paused' }],
  'recording:resume': [of, noSession, { status: 'recording' }],
  'recording:appendMicChunk': [
    { ...of, index: 999_999, wav: bytes },
    { ...of, index: 0, wav: new Uint8Array(4) },
    { path: '/a', bytes: 4 },
  ],
  'recording:endSession': [of, noSession, { path: '/a' }],
  'recording:continueSession': [
    { ...of, screenshotSourceId: '' },
    { ...of, cameraDeviceId: 1 },
    { ...started, micNextIndex: 7, withMic: true },
  ],
  'recording:control': [{ kind: 'switchSource' }, { kind: 'start' }, ok],
  'recording:ownWindowSource': [{}, null, { sourceId: 'window:1' }],
  'capture:ready': [{}, extraKey, ok],
  'capture:frame': [
    { ...of, index: 9_999_999, jpeg: bytes },
    { ...of, index: 10_000_000, jpeg: bytes },
    { decision: 'ignored' },
  ],
  'capture:videoChunk': [{ ...of, seg: 0, seq: 0, bytes }, { ...of, seg: 0, bytes }, ok],
  'capture:event': [
    { ...of, kind: 'sourceLost', sourceName: null },
    { ...of, kind: 'sourceLost' },
    ok,
  ],
  'import:videoFrame': [{ ...of, index: 0, jpeg: bytes }, { ...of, index: 0, jpeg: 'AAAA' }, ok],
  'import:videoFramesDone': [of, noSession, ok],
  'screenshots:reduce': [
    { ...of, preset: 'compact', minIntervalSec: 0 },
    { ...of, preset: 'raw' },
    { before: 9, kept: 4, dropped: 5, bytesReclaimed: 1000 },
  ],
  'hud:show': [{}, extraKey, ok],
  'hud:hide': [{}, extraKey, ok],
  'hud:publishState': [
    { active: true, paused: false, sessionId, title: '', elapsedSec: 0, peak: 1, autoStopSec: 0 },
    { active: true, paused: false, sessionId, title: '', elapsedSec: 0, peak: 1.1 },
    ok,
  ],
  'recordingBorder:show': [
    { x: -10, y: 0, width: 5, height: 5 },
    { x: 0, y: 0, width: 0, height: 5 },
    ok,
  ],
  'recordingBorder:hide': [{}, extraKey, ok],
  'quickRecord:openOverlay': [{}, extraKey, {}],
  'quickRecord:cancel': [{}, extraKey, {}],
  'quickRecord:regionSelected': [
    { sourceId: 'screen:0', crop: { x: 0, y: 0, width: 1, height: 1 } },
    { sourceId: 'screen:0', crop: { x: 0, y: 0, width: 1.01, height: 1 } },
    {},
  ],
  'ocr:nameAtPoint': [inScreenshot, { ...inScreenshot, x: -0.1 }, { name: null }],
  'ocr:nameAtImage': [inImage, { ...inImage, jpegBase64: '' }, { name: 'Kari' }],
  'humans:boxAtPoint': [inScreenshot, { ...inScreenshot, screenshotPath: '' }, { box: null }],
  'humans:boxAtImage': [inImage, point, box],

  'sessions:list': [{}, extraKey, { items: [session] }],
  'sessions:get': [of, { sessionId: text(65) }, session],
  'sessions:reveal': [of, noSession, {}],
  'sessions:delete': [{ ...of, scope: 'raw' }, { ...of, scope: 'notes' }, { bytesFreed: 0 }],
  'sessions:repair': [
    of,
    noSession,
    {
      recovered: true,
      status: 'ready',
      reason: 'recovered',
      found: {
        micChunks: 1,
        systemChunks: 0,
        screenshots: 0,
        hasTranscript: false,
        hasVideo: false,
      },
    },
  ],
  'sessions:updateTitle': [{ ...of, title: 'a' }, { ...of, title: '' }, ok],
  'sessions:setSuggestedTitle': [{ ...of, title: '' }, { ...of, title: text(513) }, ok],
  'sessions:setTags': [
    { ...of, tags: ['', text(64)] },
    { ...of, tags: Array(65).fill('a') },
    { ok: true, tags: ['a'] },
  ],
  'sessions:setFavorite': [{ ...of, favorite: true }, of, { ok: true, favorite: true }],
  'sessions:setSpace': [
    { ...of, space: 'legal' },
    { ...of, space: 'both' },
    { ok: true, space: 'legal' },
  ],
  'sessions:setOwnerExcluded': [{ ...of, excluded: true }, of, { ok: true, ownerExcluded: true }],
  'sessions:trim': [
    { ...of, startSec: 0, endSec: null },
    { ...of, startSec: 0, endSec: 0 },
    { ok: true, keptDurationSec: 1.5 },
  ],
  'sessions:setThumbnail': [
    { ...of, source: 'generated', backgroundColor: '#0e749F', pngDataUrl: text(32) },
    { ...of, source: 'generated', backgroundColor: '#fff', pngDataUrl: text(32) },
    { ok: true, thumbnailPath: null },
  ],
  'session:probeMedia': [
    { filePath: '/a.mp4' },
    { filePath: '' },
    { suggestedTitle: 'a', fileDate: at },
  ],
  'session:importMedia': [
    { filePath: '/a.mp4', space: 'study' },
    { filePath: '/a.mp4', language: text(17) },
    { id: 'a', path: '/a', durationSec: 0 },
  ],
  'session:emailSummary': [
    { ...of, provider: 'gmail' },
    { ...of, provider: 'outlook' },
    { opened: false, recipients: 0, reason: 'r', url: 'u', tooLong: true },
  ],
  'session:emailSummaryToSelf': [
    of,
    noSession,
    { sent: false, email: 'e', reason: 'not-registered' },
  ],
  'session:exportWord': [
    { markdown: '# a', title: '', suggestedName: '' },
    { markdown: '', title: 'a', suggestedName: 'a' },
    { saved: true, path: '/a.docx' },
  ],
  'session:exportIcs': [
    { ics: text(100_000), suggestedName: '' },
    { ics: text(100_001), suggestedName: '' },
    { saved: true, path: '/a.ics' },
  ],
  'video:getManifest': [
    of,
    noSession,
    {
      manifest: {
        schemaVersion: 1,
        mimeType: 'video/webm',
        segments: [
          { file: 'seg-000.webm', startSec: 0, sourceName: 'S', sourceId: 's', durationSec: 2 },
        ],
      },
    },
  ],
  'audio:ensureConcat': [
    { ...of, source: 'mixed' },
    { ...of, source: 'both' },
    {
      relativePath: '.cache/mic.wav',
      durationSec: 5,
      cached: true,
      available: { mic: true, system: false },
    },
  ],
  'timeline:get': [of, noSession, { timeline: { events: [{ kind: 'pause', atSec: 3 }] } }],

  'transcription:run': [
    { ...of, source: 'both', language: 'nb', restart: true },
    { ...of, source: 'mixed' },
    { utterances: 2, language: 'unknown', durationMs: 3 },
  ],
  'transcription:cancel': [of, noSession, { cancelled: false }],
  'transcription:get': [
    of,
    noSession,
    {
      transcript: {
        language: 'nb',
        speakers: [{ id: 'spk_self', label: 'You' }, { id: 'spk_1' }],
        utterances: [{ id: 'u0', speakerId: 'spk_self', startSec: 0, endSec: 1.5, text: 'Hei' }],
        progress: { doneSec: 1, totalSec: 2 },
        playbackHint: { source: 'mic', crossTrackPairs: 4 },
      },
    },
  ],
  'transcript:updateUtterance': [
    { ...of, utteranceId: 'u0', text: '' },
    { ...of, utteranceId: 'u0', text: text(8193) },
    ok,
  ],
  'dictionary:list': [{}, extraKey, { version: 1, entries: [entry] }],
  'dictionary:add': [
    { term: 'a', aliases: [text(128)] },
    { term: 'a', aliases: Array(65).fill('a') },
    { entry },
  ],
  'dictionary:update': [{ id: 'e1', note: null }, { id: 'e1', term: '' }, { entry }],
  'dictionary:remove': [{ id: 'e1' }, { id: '' }, ok],
  'dictionary:addAlias': [{ term: 'a', alias: 'b' }, { term: 'a', alias: text(129) }, { entry }],
  'dictionary:applyToSession': [
    of,
    noSession,
    { replaced: 1, utterancesChanged: 1, byTerm: [{ term: 'a', count: 1 }] },
  ],
  'dictionary:suggestCorrections': [
    of,
    noSession,
    { suggestions: [{ utteranceId: 'u0', before: 'a', after: 'b', term: 'b' }] },
  ],

  'summary:generate': [
    { ...reading, outputLanguage: text(16) },
    { ...reading, outputLanguage: text(17) },
    { ...generation, text: 'a', inputTokens: 1, outputTokens: 2 },
  ],
  'summary:get': [reading, { ...of, extractionId: 'Primary' }, { text: null }],
  'summary:translate': [
    { ...reading, targetLanguage: 'nb' },
    { ...of, targetLanguage: '' },
    { text: 'a', cached: true },
  ],
  'summary:update': [{ ...of, text: '' }, { ...of, text: text(65_537) }, ok],
  'tasks:generate': [reading, { ...of, extractionId: '-x' }, { ...generation, items: [task] }],
  'tasks:get': [reading, noSession, { tasks: { items: [task] } }],
  'tasks:translate': [{ ...of, targetLanguage: 'nb' }, of, { items: [task], cached: false }],
  'tasks:carryOver': [
    of,
    noSession,
    {
      items: [
        {
          taskId: 't0',
          title: 'a',
          assignee: 'b',
          deadline: 'c',
          sourceSessionId: 'd',
          sourceTitle: 'e',
          sourceStartedAt: at,
        },
      ],
    },
  ],
  'tasks:add': [{ ...of, title: 'a', notes: '' }, { ...of, title: '' }, ok],
  'tasks:update': [
    { ...of, taskId: 't0', patch: { deadline: null } },
    { ...of, taskId: 't0', patch: { title: null } },
    ok,
  ],
  'tasks:delete': [{ ...of, taskId: 't0' }, of, ok],
  'decisions:generate': [reading, noSession, { ...generation, items: [decision] }],
  'decisions:get': [reading, noSession, { decisions: { items: [decision] } }],
  'decisions:translate': [
    { ...of, targetLanguage: 'nb' },
    { ...of, targetLanguage: text(17) },
    { items: [decision], cached: false },
  ],
  'decisions:add': [{ ...of, text: 'a' }, { ...of, text: text(2049) }, ok],
  'decisions:update': [{ ...of, decisionId: 'd0', patch: {} }, { ...of, decisionId: 'd0' }, ok],
  'decisions:delete': [{ ...of, decisionId: 'd0' }, of, ok],
  'mentions:generate': [of, noSession, { ...generation, items: [mention] }],
  'mentions:get': [of, noSession, { mentions: { items: [mention] } }],
  'mentions:seedFromExtracts': [of, noSession, { items: [seededMention] }],
  'mentions:create': [
    { ...of, kind: 'organization', name: 'Acme' },
    { ...of, kind: 'organisation', name: 'Acme' },
    { mention },
  ],
  'mentions:update': [
    { ...of, mentionId: 'm0', patch: { projectId: null } },
    { ...of, mentionId: 'm0', patch: { name: '' } },
    { mention },
  ],
  'title:suggest': [of, noSession, { ...generation, title: 'abc' }],
  'tags:suggest': [of, noSession, { ...generation, suggestions: ['a'] }],
  'notes:get': [of, noSession, { text: '' }],
  'notes:set': [{ ...of, text: text(262_144) }, { ...of, text: text(262_145) }, ok],
  'videoNotes:list': [of, noSession, { notes: [videoNote] }],
  'videoNotes:add': [
    { ...of, seekSec: 0, text: '' },
    { ...of, seekSec: -1, text: '' },
    { note: videoNote },
  ],
  'videoNotes:update': [{ ...of, id: 'n1' }, { ...of, id: 'n1', text: text(4097) }, ok],
  'videoNotes:remove': [{ ...of, id: 'n1' }, of, ok],

  'lenses:list': [{}, extraKey, { lenses: [lens] }],
  'lenses:createPreset': [
    { name: 'a', basedOn: 'student', artifactTypeIds: ['summary'] },
    { name: 'a', basedOn: 'student', artifactTypeIds: [] },
    { lens },
  ],
  'lenses:update': [{ id: 'l1' }, { id: 'l1', ...extraKey }, { lens }],
  'lenses:delete': [{ id: 'l1' }, { id: 'l1', ...extraKey }, ok],
  'artifactTypes:list': [
    {},
    extraKey,
    {
      artifactTypes: [
        {
          id: 'topics',
          name: 'Topics',
          render: 'list',
          fields: [{ key: 'name', label: 'Topic', type: 'text' }],
          color: 'cyan',
          createdAt: at,
        },
      ],
    },
  ],
  'extractions:list': [of, noSession, { extractions: [extraction] }],
  'extractions:create': [
    { ...of, lensId: 'student', label: '' },
    { ...of, lensId: 'student', label: text(129) },
    { extraction },
  ],
  'extractions:run': [reading, of, ok],
  'extractions:setLens': [{ ...reading, lensId: 'student' }, reading, { extraction }],
  'extractions:delete': [reading, { ...of, extractionId: 'a.b' }, ok],
  'artifact:get': [{ ...of, artifactTypeId: 'topics' }, of, { artifact: { items: [item] } }],
  'artifact:generate': [
    { ...reading, artifactTypeId: 'topics' },
    { ...of, artifactTypeId: '' },
    { ...generation, items: [item] },
  ],
  'artifact:updateItem': [
    { ...of, artifactTypeId: 'topics', itemId: 'a0', fields: { [text(64)]: text(4096) } },
    { ...of, artifactTypeId: 'topics', itemId: 'a0', fields: { [text(65)]: '' } },
    { items: [item] },
  ],

  'folders:list': [{}, extraKey, { folders: [folder] }],
  'folders:create': [
    { name: 'a', kind: 'dynamic', space: 'study', parentId: null },
    { name: '', kind: 'manual', space: 'study' },
    { folder },
  ],
  'folders:move': [{ folderId: 'f0', parentId: null }, { folderId: 'f0' }, { folder }],
  'folders:rename': [
    { folderId: 'f0', name: 'a' },
    { folderId: 'f0', name: text(129) },
    { folder },
  ],
  'folders:delete': [{ folderId: 'f0' }, {}, ok],
  'folders:addSession': [{ folderId: 'f0', sessionId }, of, { folder }],
  'folders:removeSession': [{ folderId: 'f0', sessionId }, of, { folder }],
  'folders:update': [
    { folderId: 'f0', match: { anyTags: ['a'] } },
    { folderId: 'f0', match: { anyTags: [''] } },
    { folder: { id: 'f1', name: 'a', kind: 'dynamic', space: 'study', match: { allTags: ['a'] } } },
  ],
  'folders:setColor': [
    { folderId: 'f0', color: '#A0b1C2' },
    { folderId: 'f0', color: 'A0b1C2' },
    { folder },
  ],
  'folders:setDefaultLens': [{ folderId: 'f0', lensId: null }, { folderId: 'f0' }, { folder }],
  'folders:setAllowedLenses': [
    { folderId: 'f0', lensIds: [] },
    { folderId: 'f0', lensIds: Array(33).fill('a') },
    { folder },
  ],
  'folders:lensConfig': [of, noSession, { defaultLensId: null, allowedLensIds: ['meetings'] }],
  'folder:dashboard': [
    { folderId: 'f0' },
    { folderId: 'f0', ...extraKey },
    {
      sections: [
        {
          id: 'deadlines',
          artifactTypeId: 'case_deadlines',
          total: 4,
          items: [{ key: 'a:b', sessionId, sessionTitle: 'a', fields: { a: 'b' }, sources: ['u'] }],
        },
      ],
    },
  ],
  'folder:study': [
    { folderId: 'f0' },
    {},
    {
      groups: [
        {
          artifactTypeId: 'topics',
          items: [
            { id: 'a', fields: {}, sessionId, sessionTitle: 'a', atSec: 0.5, sources: ['u0'] },
          ],
        },
      ],
      sessionCount: 1,
    },
  ],
  'folder:graph': [
    { folderId: 'f0' },
    {},
    {
      nodes: [
        {
          id: 'topics:optics',
          kind: 'artifact',
          label: 'Optics',
          sessionIds: [sessionId],
          artifactTypeId: 'topics',
          detail: 'Light',
          atSec: 1,
          seekSessionId: sessionId,
        },
        {
          id: 'entity:person:p1',
          kind: 'entity',
          label: 'Kari',
          sessionIds: ['a'],
          entityKind: 'person',
        },
      ],
      links: [{ source: 'a', target: 'b', relation: 'part of' }],
      sessionCount: 1,
    },
  ],

  'search:run': [
    { query: '', limit: 200, kinds: ['task'], personId: 'p1', space: 'study' },
    { query: '', kinds: [] },
    {
      results: [
        {
          ...mentionedIn,
          score: 0.5,
          totalMatches: 2,
          snippets: [{ kind: 'mention', text: 'a', atSec: 1, utteranceId: 'u0' }],
        },
      ],
    },
  ],
  'searchIndex:status': [{}, extraKey, semantic],
  'searchIndex:setSemantic': [{ enabled: true }, { enabled: true, embedModel: '' }, semantic],
  'searchIndex:startEmbedding': [{}, extraKey, semantic],

  'people:list': [{}, extraKey, { people: [person] }],
  'people:get': [
    { id: 'p1' },
    {},
    { person, sessions: [{ ...mentionedIn, mentionCount: 1 }], mentions: [personMention] },
  ],
  'people:create': [{ name: ' ', email: '' }, { name: 'a', notes: null }, { person }],
  'people:update': [
    { id: 'p1', notes: null, email: null, photoBase64: '' },
    { id: 'p1', aliases: [''] },
    { person },
  ],
  'people:delete': [{ id: 'p1' }, {}, ok],
  'organisations:list': [{}, extraKey, { organisations: [{ ...record, logoFile: 'o.jpg' }] }],
  'organisations:create': [{ name: 'a', logoBase64: 'AA' }, { name: '' }, { organisation: record }],
  'organisations:update': [
    { id: 'o1', notes: null },
    { id: 'o1', name: '' },
    { organisation: record },
  ],
  'organisations:delete': [{ id: 'o1' }, {}, ok],
  'projects:list': [{}, extraKey, { projects: [{ ...record, coverFile: 'c.jpg' }] }],
  'projects:create': [{ name: 'a', coverBase64: 'AA' }, { name: text(257) }, { project: record }],
  'projects:update': [
    { id: 'pr1', notes: null },
    { id: 'pr1', notes: text(4097) },
    { project: record },
  ],
  'projects:delete': [{ id: 'pr1' }, {}, ok],
  'entity:profile': [
    { kind: 'organisation', id: 'o1' },
    { kind: 'organization', id: 'o1' },
    {
      entity: { kind: 'person', person },
      sessions: [{ ...mentionedIn, mentionCount: 1 }],
      mentions: [{ ...personMention, personId: 'p1' }],
      relations: [enriched],
      coMeetingPeople: [{ personId: 'p2', name: 'Ola', photo: 'a', sharedSessions: 2 }],
      secondDegreePeople: [
        {
          personId: 'p3',
          name: 'Liv',
          photo: 'a',
          via: { bridgeKind: 'person', bridgeId: 'p2', bridgeName: 'Ola' },
        },
      ],
    },
  ],
  'entities:aggregates': [
    { kind: 'project' },
    { kind: 'person' },
    { aggregates: { pr1: { meetings: 1, relations: 2, people: 3, lastActivityAt: null } } },
  ],
  'relations:list': [
    { entityKind: 'person', entityId: 'p1' },
    { entityId: 'p1' },
    { relations: [enriched] },
  ],
  'relations:create': [relation, { ...relation, properties: { role: text(4097) } }, { relation }],
  'relations:update': [{ id: 'r0' }, { id: 'r0', properties: { role: 1 } }, { relation }],
  'relations:delete': [{ id: 'r0' }, {}, ok],
  'relationTypes:list': [
    {},
    extraKey,
    { relationTypes: [{ ...relationType, builtin: true, createdAt: at }] },
  ],
  'relationTypes:create': [
    relationType,
    { ...relationType, id: '2nd' },
    { relationType: { ...relationType, createdAt: at } },
  ],
  'relationTypes:update': [
    { id: '2nd', symmetric: true },
    { id: 'works_at', color: 'red' },
    { relationType: { ...relationType, description: 'd', symmetric: true, createdAt: at } },
  ],
  'relationTypes:delete': [{ id: 'works_at' }, {}, ok],

  'study:queue': [
    { folderId: '', mode: 'fading' },
    { mode: 'new' },
    {
      cards: [
        {
          ...card,
          itemKey,
          sessionId,
          sessionTitle: 'a',
          note: 'n',
          frontImages: ['a.png'],
          backImages: ['b.png'],
          frontAudio: ['a.mp3'],
          backAudio: ['b.mp3'],
          status: 'new',
          seekSec: 1.5,
          pageNum: 2,
          sourceText: 's',
        },
      ],
      counts: { due: 0, new: 1, later: 0, fading: 0, total: 1 },
    },
  ],
  'study:grade': [
    { ...of, itemKey, rating: 4 },
    { ...of, itemKey, rating: 5 },
    { due: at, stability: 3.7145, reps: 1, gamification },
  ],
  'study:cardContext': [of, noSession, { kind: 'pdf', utterancePage: { u0: 3 } }],
  'study:setCardNote': [{ ...of, itemKey, note: '' }, { ...of, itemKey }, ok],
  'study:explainCard': [
    { ...of, ...card, style: 'eli12' },
    { ...of, ...card, style: 'long' },
    { explanation: 'a' },
  ],
  'study:deeperCard': [{ ...reading, ...card }, card, { ...card, itemKey }],
  'study:exploreItem': [
    { ...of, text: 'a', kind: 'topic' },
    { ...of, text: 'a', kind: 'card' },
    { answer: 'a' },
  ],
  'study:createCard': [{ ...card, seekSec: 0 }, { front: 'a' }, { ...card, sessionId, itemKey }],
  'study:conceptRegistry': [
    { folderId: 'f0' },
    {},
    {
      clusters: [
        {
          id: 'topics:optics',
          artifactTypeId: 'topics',
          canonical: 'Optics',
          aliases: ['Light'],
          detail: 'd',
          sessionIds: ['a'],
          memberCount: 2,
          seekSessionId: 'a',
          atSec: 1,
        },
      ],
      embeddingsUsed: false,
    },
  ],
  'study:conceptMastery': [
    { folderId: 'f0' },
    {},
    { concepts: [{ concept: 'a', attempts: 3, avgScorePct: 66.7, lastAt: at }] },
  ],
  'study:addText': [{ courseName: 'a', title: '', text: 'b' }, { title: 'a' }, deck],
  'study:addDocument': [{ folderId: 'f0', filePath: '/a.pdf', pageStart: 3 }, {}, deck],
  'study:addAnki': [
    { filePath: '/a.apkg' },
    { filePath: '' },
    { ...deck, deckCount: 1, mediaCount: 2, skippedMedia: 3 },
  ],
  'study:addYoutube': [
    { videoId: 'aB3-_567890' },
    { videoId: 'https://a/b' },
    { ...deck, videoTitle: 'a' },
  ],
  'youtube:videoInfo': [
    { videoId: 'aB3-_567890' },
    { videoId: 'aB3-_567890&x' },
    { title: '', lengthSeconds: 0 },
  ],
  'quiz:generate': [{ ...of, count: 50, excludeQuestions: ['a'] }, of, questions],
  'quiz:generateFolder': [{ folderId: 'f0', count: 5, focusConcepts: ['a'] }, {}, questions],
  'quiz:generateSpace': [{ space: 'study', count: 5 }, { space: 'both', count: 5 }, questions],
  'quiz:gradeOpen': [
    { folderId: 'f0', question: 'a', expectedAnswer: 'b', userAnswer: '' },
    { folderId: 'f0', question: 'a', expectedAnswer: 'b' },
    { scorePct: 62.5, verdict: 'partial', feedback: '' },
  ],
  'quiz:saveAttempt': [{ ...of, attempt }, { ...of, attempt: { ...attempt, total: 0 } }, saved],
  'quiz:saveFolderAttempt': [
    { folderId: 'f0', attempt: { ...quizRun, scope: 'folder', folderId: 'f0', answers } },
    { folderId: 'f0', attempt },
    saved,
  ],
  'quiz:saveSpaceAttempt': [
    { space: 'study', attempt: { ...quizRun, scope: 'space', space: 'study', answers } },
    { space: 'study', attempt },
    saved,
  ],
  'quiz:listAttempts': [of, noSession, { attempts: [attempt] }],
  'quiz:allAttempts': [{}, null, { attempts: [{ ...quizRun, ...reading, sessionTitle: 'a' }] }],
  'quiz:warmBank': [{ ...of, force: true }, { ...of, force: 1 }, ok],
  'quiz:warmFolderBank': [{ folderId: 'f0' }, {}, ok],
  'gamification:profile': [{}, null, profile],
  'gamification:setGoal': [{ dailyGoal: 1 }, { dailyGoal: 0 }, profile],
  'gamification:reset': [{}, null, profile],

  'lesson:export': [of, noSession, { path: '/a', bytes: 1, fileCount: 2 }],
  'lesson:import': [{ path: '/a', force: true }, {}, lesson],
  'share:create': [
    { ...of, recipients: [], expiresInDays: 7, includeAudio: false },
    of,
    { shareId: 's', link: 'l', expiresAt: at, recipients: ['a@b.c'], bytes: 1 },
  ],
  'share:list': [
    {},
    null,
    {
      shares: [
        {
          shareId: 's',
          title: '',
          createdAt: '',
          expiresAt: '',
          bytes: 1,
          recipients: [{ email: 'a@b.c', sentAt: at, openedAt: null, error: null }],
          downloads: 1,
          revoked: false,
          expired: true,
        },
      ],
    },
  ],
  'share:revoke': [{ shareId: 's' }, {}, ok],
  'share:fetch': [{ shareId: 's', secret: 'k' }, { shareId: 's' }, { ...lesson, meta }],
  'share:pending': [{}, null, { pending: 0 }],
  'social:get': [
    {},
    null,
    { optedIn: true, displayName: null, leagues: [{ code: 'A', name: 'b' }] },
  ],
  'social:setName': [{ displayName: '' }, {}, ok],
  'social:create': [
    { name: 'a', displayName: 'b' },
    { name: 'a' },
    { ...ok, code: 'A', name: 'a' },
  ],
  'social:join': [{ code: 'ABCD', displayName: 'b' }, { code: 'ABCD' }, ranking],
  'social:league': [{ code: 'ABCD' }, {}, { ok: false, error: 'not_found' }],
  'social:leave': [{ code: 'ABCD' }, {}, ok],
  'media:usage': [
    {},
    null,
    {
      signedIn: true,
      usedBytes: 1,
      quotaBytes: 2,
      canUpload: true,
      packs: [{ sessionId, kind: 'audio', bytes: 1 }],
    },
  ],
  'media:uploadAudio': [of, noSession, { bytes: 1, durationSec: 2.5 }],
  'media:uploadState': [{ sessionId: 'a' }, {}, { percent: 40, error: 'no_audio' }],
  'media:remove': [{ ...of, kind: 'audio' }, of, ok],
  'sync:status': [{}, null, { enabled: false }],
  'sync:setEnabled': [{ enabled: true }, {}, ok],
  'sync:pairCreate': [{}, null, { ok: true, code: '123456', expiresAt: at }],
};

describe.each(Object.entries(samples))('%s', (channel, [accepted, refused, answer]) => {
  const { input, output }: { input: z.ZodType; output: z.ZodType } = contracts[channel as Channel];

  test('takes a right request and refuses a wrong one', () => {
    expect(input.safeParse(accepted).error).toBeUndefined();
    expect(input.safeParse(refused).success).toBe(false);
  });

  test('lets every field of an answer through, and no answer that lacks them', () => {
    expect(output.parse(answer)).toEqual(answer);
    const hasFields = Object.keys(answer).length > 0;
    expect(output.safeParse(hasFields ? {} : extraKey).success).toBe(false);
  });
});

test('keys that are not listed are dropped, the stored key of a language model among them', () => {
  expect(contracts['relations:delete'].input.parse({ id: 'r0', ...extraKey })).toEqual({
    id: 'r0',
  });
  expect(contracts['dialog:openDocument'].input.parse(extraKey)).toEqual({});
  const stored = { ...settings, llm: { ...settings.llm, openaiApiKeyEncrypted: 'c2VjcmV0' } };
  expect(contracts['settings:get'].output.parse(stored)).toEqual(settings);
  expect(contracts['settings:set'].input.parse(stored)).toEqual(settings);
});

type WithoutType = { [C in Channel]: 0 extends 1 & ChannelOutput<C> ? C : never }[Channel];

test('types of requests and answers come from the schemas', () => {
  expectTypeOf<WithoutType>().toBeNever();
  expectTypeOf<ChannelInput<'sessions:updateTitle'>>().toEqualTypeOf<{
    sessionId: string;
    title: string;
  }>();
  expectTypeOf<ChannelRequest<'study:grade'>['rating']>().toEqualTypeOf<1 | 2 | 3 | 4>();
  // An older session has no space; the window always gets one.
  expectTypeOf<ChannelReply<'sessions:get'>['session']['space']>().toEqualTypeOf<
    'business' | 'study' | 'legal' | undefined
  >();
  expectTypeOf<ChannelOutput<'sessions:get'>['session']['space']>().toEqualTypeOf<
    'business' | 'study' | 'legal'
  >();
});
