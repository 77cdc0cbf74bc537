import { platform } from '../../platform';
import type { ChannelReply, ChannelRequest } from '../../shared/contracts';
import { can } from '../../shared/editions';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { readSummary } from '../ai/summary';
import { readSessionTranscript } from '../ai/transcriptText';
import { aiWorker } from '../ai/worker';
import { accountToken } from '../core/accountToken';
import { getSettings } from '../core/settings';
import { readPeople } from '../store/directory';
import { cut, sessionDir } from '../store/foundations';
import { mentionsIn } from '../store/mentions';
import { readSession } from '../store/sessions';
import { jsonOf, postToService } from './services';

// The whole draft travels in one address, which mail programs and browsers cut off at some length.

const INTRO = 'Hi all,\r\n\r\nHere is a summary of our meeting:\r\n\r\n';
const OUTRO = '\r\n\r\n— Sent from Orbelo';
const CUT_MARK = '\r\n…';
const NOT_READY = "(The summary isn't ready yet — run the pipeline first.)";

const DRAFTS = {
  mailto: { maxChars: 1800, prefix: mailtoPrefix },
  gmail: { maxChars: 8000, prefix: gmailPrefix },
};

/** Opens a draft to the people of the meeting; nothing is sent before the user does. */
export async function emailSummary({
  sessionId,
  provider,
  condense = false,
}: ChannelRequest<'session:emailSummary'>): Promise<ChannelReply<'session:emailSummary'>> {
  const to = await addressesOf(sessionId);
  if (to.length === 0) {
    const reason =
      'No people on this meeting have an email on file. Add emails to the people, then try again.';
    return { opened: false, recipients: 0, reason };
  }
  const { title, summary } = await readTexts(sessionId);
  const draft = DRAFTS[provider ?? (await getSettings()).emailProvider ?? 'mailto'];
  const prefix = draft.prefix(to, title);
  const room = draft.maxChars - prefix.length;
  let text = await mailText(summary);
  if (text && encodedLength(INTRO + text + OUTRO) > room) {
    if (!condense) return { opened: false, recipients: to.length, tooLong: true };
    // What can't be condensed is cut.
    const shorter = await condenseForEmail(sessionId, summary, room).catch(() => '');
    if (shorter) text = await mailText(shorter);
  }
  const url = prefix + encodeURIComponent(buildBody(text, room));
  // For whoever has no mail program.
  await platform.system.copyText(url).catch(() => {});
  await platform.system.openAddress(url).catch((error) => {
    throw failure('mail-program-missing', messageOf(error));
  });
  return { opened: true, recipients: to.length, url };
}

/** Has the account service send the whole summary to the user's own address. */
export async function emailSummaryToSelf(
  sessionId: string,
): Promise<ChannelReply<'session:emailSummaryToSelf'>> {
  if (!can('emailSummaryToSelf')) return { sent: false, reason: 'unsupported' };
  const token = await accountToken();
  if (!token) return { sent: false, reason: 'not-registered' };
  const { title, summary } = await readTexts(sessionId);
  const text = await mailText(summary);
  if (!text) return { sent: false, reason: 'no-summary' };
  return sendToSelf({ token, subject: title, text: INTRO + text + OUTRO });
}

const FRIENDLY: Record<string, string> = {
  invalid_token: 'Your account was not accepted. Sign in again, then try once more.',
  empty_body: 'There’s no summary to send yet — run the pipeline first.',
  too_long: 'The summary is too large to email.',
  rate_limited: 'You’ve hit today’s send limit — try again tomorrow.',
  send_unavailable: 'Email sending is temporarily unavailable. Please try again later.',
  send_failed: 'Could not send the email. Please try again shortly.',
};

async function sendToSelf(mail: { token: string; subject: string; text: string }) {
  let reply: Record<string, unknown>;
  try {
    reply = await jsonOf(await postToService('account', '/v1/email/summary', mail));
  } catch {
    return { sent: false, reason: 'No connection — check your network and try again.' };
  }
  if (reply.ok === true && typeof reply.email === 'string')
    return { sent: true, email: reply.email };
  const reason = FRIENDLY[String(reply.error)] ?? 'Could not send the email. Please try again.';
  return { sent: false, reason };
}

/** Of everybody who is linked to a mention, in the order of the mentions, each address once. */
async function addressesOf(sessionId: string): Promise<string[]> {
  const [people, mentions] = await Promise.all([
    readPeople().then(
      (file) => file.people,
      () => [],
    ),
    mentionsIn(sessionDir(sessionId)),
  ]);
  const emails = new Map(people.map(({ id, email }) => [id, email?.trim()]));
  const found = (mentions ?? [])
    .filter(({ kind, dismissed }) => kind === 'person' && !dismissed)
    .flatMap(({ personId }) => (personId && emails.get(personId)) || []);
  return [...new Set(found)];
}

async function readTexts(sessionId: string): Promise<{ title: string; summary: string }> {
  const [title, summary] = await Promise.all([
    readSession(sessionId).then(
      (session) => session.title,
      () => 'Meeting summary',
    ),
    readSummary(sessionId).catch(() => null),
  ]);
  return { title, summary: summary?.trim() ?? '' };
}

function mailtoPrefix(to: string[], title: string): string {
  const recipients = to.map(encodeURIComponent).join(',');
  return `mailto:${recipients}?subject=${encodeURIComponent(title)}&body=`;
}

function gmailPrefix(to: string[], title: string): string {
  const recipients = to.map(encodeURIComponent).join(',');
  const subject = encodeURIComponent(title);
  return `https://mail.google.com/mail/?view=cm&fs=1&to=${recipients}&su=${subject}&body=`;
}

function encodedLength(text: string): number {
  return encodeURIComponent(text).length;
}

/** With as much of the text as there is room for. */
export function buildBody(text: string, room: number): string {
  if (!text) return INTRO + NOT_READY + OUTRO;
  if (encodedLength(INTRO + text + OUTRO) <= room) return INTRO + text + OUTRO;
  let kept = text;
  while (kept && encodedLength(INTRO + kept + CUT_MARK + OUTRO) > room) {
    kept = cut(kept, Math.floor(kept.length * 0.85)).trimEnd();
  }
  return INTRO + kept + CUT_MARK + OUTRO;
}

/** Mail has line ends of its own. */
async function mailText(markdown: string): Promise<string> {
  // What reads markdown takes a moment to load, which no start should wait for.
  const { markdownToPlainText } = await import('../../shared/plainText');
  return markdownToPlainText(markdown).replaceAll('\n', '\r\n');
}

async function condenseForEmail(sessionId: string, summary: string, room: number): Promise<string> {
  const transcript = await readSessionTranscript(sessionId).catch(() => null);
  const language = transcript?.language ?? 'the same language as the notes below';
  const approxWords = String(Math.max(60, Math.min(220, Math.floor(room / 12))));
  const system = `You write brief meeting-summary emails. Write in ${language}.
Condense the meeting notes below into a short email body of at most ${approxWords} words.
Keep the most important outcomes, decisions, and action items.
Short paragraphs or a few bullet points are fine.
Output ONLY the body text — no subject, no "Hi"/greeting, no sign-off, no preamble like "Here is".

Meeting notes:
${summary}`;
  const { text } = await aiWorker.call(
    'worker:llmChat',
    {
      system,
      messages: [{ role: 'user', content: 'Write the short email body.' }],
      maxOutputTokens: 700,
      temperature: 0.3,
      cloud: {
        taskId: 'email:condense',
        vars: { language, approxWords, summaryMarkdown: summary },
      },
    },
    { about: { sessionId } },
  );
  return text.trim();
}
