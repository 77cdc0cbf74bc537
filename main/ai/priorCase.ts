import { type GenericArtifactItem, readVisibleItems } from '../store/artifacts';
import { homeFolder } from '../store/folderMembers';
import { readFolders } from '../store/folders';
import { cut } from '../store/foundations';
import { PRIMARY_EXTRACTION_ID } from '../store/readings';
import { readSession } from '../store/sessions';

const MAX_PRIOR_CHARS = 24_000;
const MEETINGS_CONSIDERED = 5;

export interface EarlierMeeting {
  title: string;
  startedAt: string;
  facts: Pick<GenericArtifactItem, 'fields'>[];
  questions: Pick<GenericArtifactItem, 'fields'>[];
}

/** What the earlier meetings in the session's folder found out; null when there is nothing. */
export async function priorCaseContext(sessionId: string): Promise<{ priorCase: string } | null> {
  const session = await readSession(sessionId).catch(() => null);
  const { folders } = await readFolders();
  const home = homeFolder(folders, sessionId);
  if (!session || !home) return null;

  const others = await Promise.all(
    home.sessionIds.filter((id) => id !== sessionId).map((id) => readSession(id).catch(() => null)),
  );
  const earlier = others
    .filter((other) => other !== null)
    .filter((other) => instant(other) < instant(session))
    .sort((a, b) => instant(a) - instant(b))
    .slice(-MEETINGS_CONSIDERED);
  const meetings = await Promise.all(
    earlier.map(async ({ id, title, startedAt }) => ({
      title,
      startedAt,
      facts: await readVisibleItems(id, PRIMARY_EXTRACTION_ID, 'case_facts'),
      questions: await readVisibleItems(id, PRIMARY_EXTRACTION_ID, 'open_questions'),
    })),
  );
  const priorCase = buildPriorCase(meetings);
  return priorCase ? { priorCase } : null;
}

/** The meetings, oldest first. When there is too much, the oldest go. */
export function buildPriorCase(meetings: EarlierMeeting[]): string {
  const blocks = meetings.map(renderMeeting).filter((block) => block !== null);
  while (blocks.length > 1 && blocks.join('\n\n').length > MAX_PRIOR_CHARS) blocks.shift();
  return cut(blocks.join('\n\n'), MAX_PRIOR_CHARS);
}

function renderMeeting({ title, startedAt, facts, questions }: EarlierMeeting): string | null {
  const lines = [
    ...facts
      .filter(({ fields }) => fields.statement)
      .map(({ fields: { kind = 'unclear', statement, basis } }) =>
        basis ? `- [${kind}] ${statement} (${basis})` : `- [${kind}] ${statement}`,
      ),
    ...questions
      .filter(({ fields }) => fields.question)
      .map(({ fields }) => `- [open] ${fields.question}`),
  ];
  return lines.length > 0
    ? [`### ${startedAt.slice(0, 10)} — ${title}`, ...lines].join('\n')
    : null;
}

/** Start times may be written with different offsets. */
function instant({ startedAt }: { startedAt: string }): number {
  return Date.parse(startedAt);
}
