import { z } from 'zod';
import { GamificationDelta, GamificationProfile } from '../gamification';
import {
  FolderQuizAttemptWire,
  QuizAttemptSummaryWire,
  QuizAttemptWire,
  QuizQuestionWire,
  QuizVerdictWire,
  SpaceQuizAttemptWire,
} from '../records';
import { Id, Space } from '../session';
import { Count, Done, Empty, FilePath, Generation, OfSession, OutputLanguage } from './common';

/** May be empty, which means the same as absent. */
const OptionalId = z.string().max(64).optional();

/** "<extractionId>/<artifactTypeId>/<itemId>" */
const ItemKey = z.string().max(256);

const MediaFiles = z.array(z.string()).optional();

export const StudyCard = z.object({
  itemKey: z.string(),
  sessionId: z.string(),
  sessionTitle: z.string(),
  front: z.string(),
  back: z.string(),
  note: z.string().optional(),
  frontImages: MediaFiles,
  backImages: MediaFiles,
  frontAudio: MediaFiles,
  backAudio: MediaFiles,
  status: z.enum(['new', 'due']),
  // Where the card comes from: at most one of these.
  seekSec: z.number().optional(),
  pageNum: z.int().optional(),
  sourceText: z.string().optional(),
});
export type StudyCard = z.infer<typeof StudyCard>;

export const StudyQueue = z.object({
  cards: z.array(StudyCard),
  counts: z.object({ due: Count, new: Count, later: Count, fading: Count, total: Count }),
});
export type StudyQueue = z.infer<typeof StudyQueue>;

/** One concept of a course, under whatever names its sessions know it. */
export const ConceptCluster = z.object({
  // "<artifactTypeId>:<label>"
  id: z.string(),
  artifactTypeId: z.string(),
  canonical: z.string(),
  aliases: z.array(z.string()),
  detail: z.string().optional(),
  sessionIds: z.array(z.string()),
  memberCount: Count,
  // A place in `seekSessionId`.
  seekSessionId: z.string().optional(),
  atSec: z.number().optional(),
});
export type ConceptCluster = z.infer<typeof ConceptCluster>;

export const ConceptMastery = z.object({
  concept: z.string(),
  attempts: Count,
  avgScorePct: z.number().min(0).max(100),
  lastAt: z.string(),
});
export type ConceptMastery = z.infer<typeof ConceptMastery>;

/** The course that new material goes to: a folder there is, or the name of a new one. */
const Course = z.object({ folderId: OptionalId, courseName: z.string().optional() });

/** Present when the request earned XP. */
const Reward = z.object({ gamification: GamificationDelta.optional() });

const NewDeck = Reward.extend({
  folderId: z.string(),
  sessionId: z.string(),
  cardCount: Count,
  // Why the language model has drawn no cards; the session is there all the same.
  failure: z.string().optional(),
});

const VideoId = z.string().regex(/^[A-Za-z0-9_-]{11}$/);

const Card = z.object({ front: z.string(), back: z.string() });

const CardOfReading = Card.extend({ sessionId: Id, extractionId: OptionalId });

const QuizRequest = z.object({
  // Brought into the range from 1 to 20.
  count: z.number(),
  // The texts of questions already asked.
  excludeQuestions: z.array(z.string()).optional(),
  outputLanguage: OutputLanguage.optional(),
});

const QuizQuestions = Generation.extend({ questions: z.array(QuizQuestionWire) });

const SavedAttempt = Done.extend(Reward.shape);

export const study = {
  'study:queue': {
    input: z.object({
      folderId: OptionalId,
      sessionId: OptionalId,
      space: Space.optional(),
      mode: z.enum(['due', 'fading', 'all']).optional(),
    }),
    output: StudyQueue,
  },
  'study:grade': {
    input: z.object({
      sessionId: Id,
      itemKey: ItemKey,
      // Again, hard, good, easy.
      rating: z.literal([1, 2, 3, 4]),
    }),
    output: Reward.extend({ due: z.string(), stability: z.number(), reps: Count }),
  },
  'study:cardContext': {
    input: OfSession,
    output: z.object({
      kind: z.enum(['pdf', 'recording', 'text']),
      // From an utterance's id to its page.
      utterancePage: z.record(z.string(), z.number()).optional(),
    }),
  },
  'study:setCardNote': {
    // An empty note removes it.
    input: z.object({ sessionId: Id, itemKey: ItemKey, note: z.string() }),
    output: Done,
  },
  'study:explainCard': {
    input: CardOfReading.extend({
      style: z.enum(['eli12', 'analogy', 'math', 'exam', 'plain', 'code']).optional(),
    }),
    output: z.object({ explanation: z.string().max(2048) }),
  },
  'study:deeperCard': { input: CardOfReading, output: Card.extend({ itemKey: z.string() }) },
  'study:exploreItem': {
    input: z.object({
      sessionId: Id,
      extractionId: OptionalId,
      text: z.string(),
      kind: z.enum(['question', 'topic']),
    }),
    output: z.object({ answer: z.string().max(4096) }),
  },
  'study:createCard': {
    input: Card.extend({
      note: z.string().optional(),
      sessionId: OptionalId,
      extractionId: OptionalId,
      seekSec: z.number().optional(),
    }),
    output: Card.extend({ sessionId: z.string(), itemKey: z.string() }),
  },
  'study:conceptRegistry': {
    input: z.object({ folderId: Id }),
    output: z.object({ clusters: z.array(ConceptCluster), embeddingsUsed: z.boolean() }),
  },
  'study:conceptMastery': {
    input: z.object({ folderId: Id }),
    output: z.object({ concepts: z.array(ConceptMastery) }),
  },
  'study:addText': {
    input: Course.extend({ title: z.string(), text: z.string() }),
    output: NewDeck,
  },
  'study:addDocument': {
    input: Course.extend({
      title: z.string().optional(),
      filePath: FilePath,
      // Counted from 1; the end is part of it.
      pageStart: z.number().optional(),
      pageEnd: z.number().optional(),
    }),
    output: NewDeck,
  },
  'study:addAnki': {
    input: Course.extend({ filePath: FilePath }),
    output: NewDeck.extend({ deckCount: Count, mediaCount: Count, skippedMedia: Count }),
  },
  'study:addYoutube': {
    input: Course.extend({ videoId: VideoId, title: z.string().optional() }),
    output: NewDeck.extend({ videoTitle: z.string() }),
  },
  'youtube:videoInfo': {
    input: z.object({ videoId: VideoId }),
    output: z.object({ title: z.string(), lengthSeconds: z.number() }),
  },

  'quiz:generate': {
    input: QuizRequest.extend({
      sessionId: Id,
      extractionId: OptionalId,
      focusConcept: z.string().optional(),
    }),
    output: QuizQuestions,
  },
  'quiz:generateFolder': {
    input: QuizRequest.extend({
      folderId: Id,
      focusConcept: z.string().optional(),
      focusConcepts: z.array(z.string()).optional(),
    }),
    output: QuizQuestions,
  },
  'quiz:generateSpace': { input: QuizRequest.extend({ space: Space }), output: QuizQuestions },
  'quiz:gradeOpen': {
    input: z.object({
      sessionId: OptionalId,
      folderId: OptionalId,
      question: z.string(),
      expectedAnswer: z.string(),
      userAnswer: z.string(),
      outputLanguage: OutputLanguage.optional(),
    }),
    output: z.object({
      scorePct: z.number().min(0).max(100),
      verdict: QuizVerdictWire,
      feedback: z.string(),
    }),
  },
  'quiz:saveAttempt': {
    input: z.object({ sessionId: Id, attempt: QuizAttemptWire }),
    output: SavedAttempt,
  },
  'quiz:saveFolderAttempt': {
    input: z.object({ folderId: Id, attempt: FolderQuizAttemptWire }),
    output: SavedAttempt,
  },
  'quiz:saveSpaceAttempt': {
    input: z.object({ space: Space, attempt: SpaceQuizAttemptWire }),
    output: SavedAttempt,
  },
  'quiz:listAttempts': {
    input: OfSession,
    output: z.object({ attempts: z.array(QuizAttemptWire) }),
  },
  'quiz:allAttempts': {
    input: Empty,
    output: z.object({ attempts: z.array(QuizAttemptSummaryWire) }),
  },
  'quiz:warmBank': {
    input: z.object({
      sessionId: Id,
      extractionId: OptionalId,
      outputLanguage: OutputLanguage.optional(),
      force: z.boolean().optional(),
    }),
    output: Done,
  },
  'quiz:warmFolderBank': {
    input: z.object({ folderId: Id, outputLanguage: OutputLanguage.optional() }),
    output: Done,
  },

  'gamification:profile': { input: Empty, output: GamificationProfile },
  'gamification:setGoal': {
    input: z.object({ dailyGoal: z.int().positive() }),
    output: GamificationProfile,
  },
  'gamification:reset': { input: Empty, output: GamificationProfile },
};
