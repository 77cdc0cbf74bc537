import { mkdir, rm } from 'node:fs/promises';
import { z } from 'zod';
import type { EntityKind } from '../../shared/relations';
import { atomicWriteFile } from '../core/files';
import { getSettings } from '../core/settings';
import {
  changeJson,
  cut,
  largestNumber,
  now,
  readJson,
  uniqStrings,
  userDataFile,
} from './foundations';
import { scanMentions } from './mentions';
import { deleteRelationsOf, readRelations } from './relations';

const RecordBase = z.object({
  id: z.string().min(1).max(64),
  name: z.string().min(1).max(256),
  aliases: z.array(z.string().min(1).max(256)).optional(),
  notes: z.string().max(4096).optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
});

export const Person = RecordBase.extend({
  photoFile: z.string().optional(),
  email: z.string().max(320).optional(),
});
export type Person = z.infer<typeof Person>;

export const Organisation = RecordBase.extend({ logoFile: z.string().optional() });
export type Organisation = z.infer<typeof Organisation>;

export const Project = RecordBase.extend({ coverFile: z.string().optional() });
export type Project = z.infer<typeof Project>;

export const {
  read: readPeople,
  create: createPerson,
  update: updatePerson,
  remove: deletePerson,
  imagePath: resolvePhotoPath,
} = directory({
  kind: 'person',
  record: Person,
  list: 'people',
  idPrefix: 'p',
  imageField: 'photoFile',
  imageInput: 'photoBytes',
});

export const {
  read: readOrganisations,
  create: createOrganisation,
  update: updateOrganisation,
  remove: deleteOrganisation,
  imagePath: resolveLogoPath,
} = directory({
  kind: 'organisation',
  record: Organisation,
  list: 'organisations',
  idPrefix: 'o',
  imageField: 'logoFile',
  imageInput: 'logoBytes',
});

export const {
  read: readProjects,
  create: createProject,
  update: updateProject,
  remove: deleteProject,
  imagePath: resolveCoverPath,
} = directory({
  kind: 'project',
  record: Project,
  list: 'projects',
  idPrefix: 'pr',
  imageField: 'coverFile',
  imageInput: 'coverBytes',
});

/** What a person may be called in a text: the name, then the aliases. */
export function personSearchTerms({
  name,
  aliases = [],
}: Pick<Person, 'name' | 'aliases'>): string[] {
  return withoutRepeats([name, ...aliases]);
}

type ImageField = 'photoFile' | 'logoFile' | 'coverFile';

/** What the three kinds of record have between them. */
type AnyRecord = z.infer<typeof RecordBase> & { email?: string } & { [F in ImageField]?: string };

/** `lastNumber` is the largest number ever given out. */
type DirectoryFile<List extends string, R> = { schemaVersion: 1; lastNumber?: number } & {
  [L in List]: R[];
};

type NewRecord<ImageInput extends string> = {
  name: string;
  aliases?: string[];
  notes?: string;
  email?: string;
} & { [I in ImageInput]?: Uint8Array };

/** An absent field keeps its value; null or nothing removes it. */
type ChangedRecord<ImageInput extends string> = {
  id: string;
  name?: string;
  aliases?: string[];
  notes?: string | null;
  email?: string | null;
} & { [I in ImageInput]?: Uint8Array };

/** People, organisations and projects are kept alike: a list in one file, and a folder of pictures. */
function directory<R extends AnyRecord, List extends string, ImageInput extends string>(options: {
  kind: EntityKind;
  record: z.ZodType<R>;
  /** Names the list, its file and the folder of its pictures. */
  list: List;
  idPrefix: string;
  imageField: ImageField;
  imageInput: ImageInput;
}) {
  const { kind, record, list, idPrefix, imageField, imageInput } = options;
  type File = DirectoryFile<List, R>;
  const path = () => userDataFile(`${list}.json`);
  const schema = z.object({
    schemaVersion: z.literal(1),
    lastNumber: z.int().nonnegative().optional(),
    [list]: z.array(record),
  }) as unknown as z.ZodType<File>;
  const noRecords = () => ({ schemaVersion: 1, [list]: [] }) as unknown as File;

  async function read(): Promise<File> {
    const found = await readJson(path(), schema);
    return found.state === 'ok' ? found.value : noRecords();
  }

  async function create(input: NewRecord<ImageInput>): Promise<R> {
    const name = nameOf(input.name);
    const file = await changeRecords(async (records, lastNumber) => {
      const id = `${idPrefix}${lastNumber + 1}`;
      const createdAt = now();
      const created: AnyRecord = {
        id,
        name,
        aliases: aliasesOf(input.aliases),
        notes: textOf(input.notes, 4096),
        email: textOf(input.email, 320),
        [imageField]: await writeImage(id, input[imageInput]),
        createdAt,
        updatedAt: createdAt,
      };
      return [...records, created as R];
    });
    return file[list].at(-1)!;
  }

  async function update(input: ChangedRecord<ImageInput>): Promise<R> {
    const image: Uint8Array | undefined = input[imageInput];
    let removedImage: string | undefined;
    const file = await changeRecords(async (records) => {
      const stored = recordById(records, input.id);
      const changed: AnyRecord = { ...stored, updatedAt: now() };
      if (input.name !== undefined) changed.name = nameOf(input.name);
      if (input.aliases !== undefined) changed.aliases = aliasesOf(input.aliases);
      if (input.notes !== undefined) changed.notes = textOf(input.notes, 4096);
      if (input.email !== undefined) changed.email = textOf(input.email, 320);
      if (image) {
        changed[imageField] = await writeImage(input.id, image);
        if (image.length === 0) removedImage = stored[imageField];
      }
      return records.map((one) => (one === stored ? (changed as R) : one));
    });
    await removeImage(removedImage);
    return recordById(file[list], input.id);
  }

  async function remove(id: string): Promise<void> {
    let image: string | undefined;
    await changeRecords((records) => {
      const stored = recordById(records, id);
      image = stored[imageField];
      return records.filter((one) => one !== stored);
    });
    await removeImage(image);
    await deleteRelationsOf(kind, id).catch(() => {});
  }

  /** Null for anything but a plain file name, since stored names may come from elsewhere. */
  function imagePath(filename: string): string | null {
    return /^(?!\.+$)[\w.-]{1,128}$/.test(filename) ? userDataFile(list, filename) : null;
  }

  /**
   * Meetings keep the id of a deleted record, so a number is never given out twice: every change
   * first raises `lastNumber` to the largest one in use.
   */
  function changeRecords(
    change: (records: R[], lastNumber: number) => R[] | Promise<R[]>,
  ): Promise<File> {
    const largest = (file: File, records: R[]) =>
      Math.max(
        file.lastNumber ?? -1,
        largestNumber(
          idPrefix,
          records.map(({ id }) => id),
        ),
      );
    return changeJson(path(), schema, startAgain, async (file) => {
      const lastNumber = largest(file, file[list]);
      const records = await change(file[list], lastNumber);
      const raised = Math.max(lastNumber, largest(file, records));
      return { ...file, ...(raised >= 0 && { lastNumber: raised }), [list]: records };
    });
  }

  /** After a list was lost: meetings, relations and settings still name the records that it held. */
  async function startAgain(): Promise<File> {
    const [sessions, { relations }, { ownerPersonId }] = await Promise.all([
      scanMentions(),
      readRelations(),
      getSettings(),
    ]);
    const named = [
      ...sessions.flatMap(({ items }) => items.flatMap(({ keys }) => keys)),
      ...relations.flatMap(({ aKind, aId, bKind, bId }) => [`${aKind}:${aId}`, `${bKind}:${bId}`]),
      `person:${ownerPersonId}`,
    ];
    const lastNumber = largestNumber(`${kind}:${idPrefix}`, named);
    return { ...noRecords(), ...(lastNumber >= 0 && { lastNumber }) };
  }

  function recordById(records: R[], id: string): R {
    const found = records.find((one) => one.id === id);
    if (!found) throw new Error(`${kind} ${id} not found`);
    return found;
  }

  function nameOf(name: string): string {
    const trimmed = textOf(name, 256);
    if (!trimmed) throw new Error(`${kind} name cannot be empty`);
    return trimmed;
  }

  async function writeImage(id: string, bytes?: Uint8Array): Promise<string | undefined> {
    if (!bytes?.length) return undefined;
    const filename = `${id}-${Date.now().toString(36)}.jpg`;
    await mkdir(userDataFile(list), { recursive: true });
    await atomicWriteFile(userDataFile(list, filename), bytes);
    return filename;
  }

  async function removeImage(filename: string | undefined): Promise<void> {
    const stored = filename === undefined ? null : imagePath(filename);
    if (stored) await rm(stored, { force: true }).catch(() => {});
  }

  return { read, create, update, remove, imagePath };
}

/** Undefined for a text that ends up empty: such a field is left out. */
function textOf(text: string | null | undefined, length: number): string | undefined {
  return cut(text?.trim() ?? '', length) || undefined;
}

function aliasesOf(aliases: string[] = []): string[] | undefined {
  const cleaned = withoutRepeats(aliases.map((alias) => cut(alias.trim(), 256)));
  return cleaned.length > 0 ? cleaned : undefined;
}

/** Trimmed, without blanks, and each once whatever its letter case. */
function withoutRepeats(names: string[]): string[] {
  return uniqStrings(names.map((name) => name.trim()).filter(Boolean));
}
