import type { DashboardSection } from '../../shared/contracts/folders';
import { resolveFolderMembers } from '../store/folderMembers';
import { readFolders } from '../store/folders';
import { isPrimary } from '../store/readings';
import { type FolderItem, readFolderItems } from './folderItems';

interface Section {
  id: string;
  artifactTypeId: string;
  /** Items with the same text here are one. */
  sameBy?: string;
  keep?: (items: FolderItem[]) => FolderItem[];
  sortBy?: string;
  limit: number;
}

const SECTIONS: Section[] = [
  {
    id: 'deadlines',
    artifactTypeId: 'case_deadlines',
    sameBy: 'description',
    sortBy: 'date',
    limit: 8,
  },
  {
    id: 'documents',
    artifactTypeId: 'case_documents',
    sameBy: 'item',
    keep: (items) =>
      items.filter(({ item }) => ['obtain', 'verify'].includes(token(item.fields.status))),
    limit: 10,
  },
  { id: 'questions', artifactTypeId: 'open_questions', sameBy: 'question', limit: 8 },
  {
    id: 'developments',
    artifactTypeId: 'case_developments',
    // What is new is what the latest meeting brought.
    keep: (items) => items.filter(({ sessionId }) => sessionId === items.at(-1)!.sessionId),
    limit: 6,
  },
];

/** What a legal case needs next, over all its meetings. Other folders have no sections. */
export async function folderDashboard(folderId: string): Promise<{ sections: DashboardSection[] }> {
  const { folders } = await readFolders();
  if (folders.find(({ id }) => id === folderId)?.space !== 'legal') return { sections: [] };
  const oldestFirst = (await resolveFolderMembers(folderId)).reverse();
  const types = SECTIONS.map(({ artifactTypeId }) => ({ id: artifactTypeId }));
  const items = await readFolderItems(oldestFirst, types);
  return { sections: SECTIONS.map((section) => fill(section, items)).filter(({ total }) => total) };
}

function fill(section: Section, items: FolderItem[]): DashboardSection {
  const { id, artifactTypeId, sameBy, keep, sortBy, limit } = section;
  const own = items.filter((one) => one.artifactTypeId === artifactTypeId);
  const merged = sameBy ? mergeSame(own, sameBy) : own;
  const kept = keep && merged.length > 0 ? keep(merged) : merged;
  const sorted = sortBy ? kept.toSorted((a, b) => byText(a, b, sortBy)) : kept;
  return {
    id,
    artifactTypeId,
    total: sorted.length,
    items: sorted.slice(0, limit).map(({ sessionId, title, extractionId, item }) => ({
      // Every reading numbers its own items.
      key: `${sessionId}:${isPrimary(extractionId) ? '' : `${extractionId}/`}${item.id}`,
      sessionId,
      sessionTitle: title,
      fields: item.fields,
      ...(item.sources && { sources: item.sources }),
    })),
  };
}

/** What was said of it last, where it was first said. One reading can tell of two hearings. */
function mergeSame(items: FolderItem[], field: string): FolderItem[] {
  const merged = new Map<unknown, FolderItem[]>();
  for (const one of items) {
    const text = token(one.item.fields[field]).replace(/\s+/g, ' ') || one;
    const known = merged.get(text)?.filter((other) => isOfOneReading(one, other)) ?? [];
    merged.set(text, [...known, one]);
  }
  return [...merged.values()].flat();
}

function isOfOneReading(one: FolderItem, other: FolderItem): boolean {
  return one.sessionId === other.sessionId && one.extractionId === other.extractionId;
}

function token(text = ''): string {
  return text.trim().toLowerCase();
}

/** Those without the text come last. */
function byText(a: FolderItem, b: FolderItem, field: string): number {
  const [first = '', second = ''] = [a.item.fields[field], b.item.fields[field]];
  return first && second ? first.localeCompare(second) : Number(!first) - Number(!second);
}
