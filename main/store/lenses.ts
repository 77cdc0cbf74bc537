import { z } from 'zod';
import type { ArtifactType } from '../../shared/artifactTypes';
import { ARTIFACT_COLORS } from '../../shared/records';
import { updateSettings } from '../core/settings';
import { listArtifactTypes } from './artifactTypes';
import { DEFAULT_LENSES, MEETINGS_LENS } from './builtInLenses';
import { clearLensReferences } from './folders';
import { changeJson, cut, now, readJson, userDataFile } from './foundations';
import { withBuiltIns } from './registry';

export const PromptTemplate = z.object({ system: z.string(), user: z.string() });
export type PromptTemplate = z.infer<typeof PromptTemplate>;

/** A named list of what the language model is to draw from a session, and how it is asked. */
export const Lens = z.object({
  id: z.string().min(1).max(64),
  name: z.string().min(1).max(64),
  description: z.string().max(280).optional(),
  artifactTypeIds: z.array(z.string().min(1).max(64)).min(1).max(32),
  // By artifact type id, or "mentions/summary".
  prompts: z.record(z.string(), PromptTemplate),
  color: z.enum(ARTIFACT_COLORS),
  icon: z.string().optional(),
  // A user's preset takes the prompts of this built-in lens.
  basedOn: z.string().optional(),
  builtin: z.boolean().optional(),
  createdAt: z.string(),
});
export type Lens = z.infer<typeof Lens>;

const LensesFile = z.object({ schemaVersion: z.literal(1), lenses: z.array(Lens) });
type LensesFile = z.infer<typeof LensesFile>;

// ---- The registry

export async function listLenses(): Promise<Lens[]> {
  const read = await readJson(lensesPath(), LensesFile);
  if (read.state === 'invalid') return withBuiltIns(DEFAULT_LENSES, []);
  if (read.state === 'ok' && !completed(read.value)) return read.value.lenses;
  return (await changeJson(lensesPath(), LensesFile, noLenses, completed)).lenses;
}

export async function getLens(id: string): Promise<Lens | null> {
  const stored = await listLenses().catch(() => []);
  return [...stored, ...DEFAULT_LENSES].find((lens) => lens.id === id) ?? null;
}

/** Of a lens that was deleted the meetings remain readable. */
export async function getActiveLensById(lensId: string): Promise<Lens> {
  return (await getLens(lensId)) ?? MEETINGS_LENS;
}

export async function createLensPreset(input: {
  name: string;
  basedOn: string;
  artifactTypeIds: string[];
}): Promise<Lens> {
  const base = DEFAULT_LENSES.find(({ id }) => id === input.basedOn);
  if (!base) throw new Error(`unknown base lens: ${input.basedOn}`);
  const artifactTypeIds = onlyKnown(input.artifactTypeIds, await listArtifactTypes());
  const name = cut(input.name.trim(), 64) || base.name;
  const lenses = await changeLenses((lenses) => [
    ...lenses,
    {
      id: lensIdFor(name, new Set(lenses.map(({ id }) => id))),
      name,
      artifactTypeIds,
      prompts: {},
      color: base.color,
      icon: base.icon,
      basedOn: base.id,
      createdAt: now(),
    },
  ]);
  return lenses.at(-1)!;
}

export async function updateLens(
  id: string,
  patch: { name?: string; artifactTypeIds?: string[] },
): Promise<Lens> {
  const artifactTypes = await listArtifactTypes();
  const lenses = await changeLenses((lenses) => {
    const lens = lenses.find((one) => one.id === id);
    if (!lens) throw new Error(`unknown lens: ${id}`);
    if (lens.builtin) throw new Error('builtin lenses cannot be edited');
    const changed = {
      ...lens,
      name: cut(patch.name?.trim() ?? '', 64) || lens.name,
      artifactTypeIds: patch.artifactTypeIds
        ? onlyKnown(patch.artifactTypeIds, artifactTypes)
        : lens.artifactTypeIds,
    };
    return lenses.map((one) => (one === lens ? changed : one));
  });
  return lenses.find((lens) => lens.id === id)!;
}

/** Folders and settings that name it name none then. */
export async function deleteLens(id: string): Promise<void> {
  await changeLenses((lenses) => {
    const lens = lenses.find((one) => one.id === id);
    if (lens?.builtin) throw new Error('builtin lenses cannot be deleted');
    return lens ? lenses.filter((one) => one !== lens) : lenses;
  });
  await clearLensReferences(id);
  await updateSettings(({ recordingDefaultLensId, ...settings }) =>
    recordingDefaultLensId === id ? settings : undefined,
  );
}

async function changeLenses(change: (lenses: Lens[]) => Lens[]): Promise<Lens[]> {
  const file = await changeJson(lensesPath(), LensesFile, noLenses, (file) => ({
    ...file,
    lenses: change(withBuiltIns(DEFAULT_LENSES, file.lenses)),
  }));
  return file.lenses;
}

/** Undefined when nothing has to be added. */
function completed(file: LensesFile): LensesFile | undefined {
  const lenses = withBuiltIns(DEFAULT_LENSES, file.lenses);
  return lenses === file.lenses ? undefined : { ...file, lenses };
}

function onlyKnown(typeIds: string[], artifactTypes: ArtifactType[]): string[] {
  const known = new Set(artifactTypes.map(({ id }) => id));
  const kept = [...new Set(typeIds)].filter((id) => known.has(id));
  if (kept.length === 0) throw new Error('preset needs at least one artifact type');
  return kept;
}

/** "quick_intake" for "Quick intake", and "quick_intake_2" for the next one of that name. */
export function lensIdFor(name: string, taken: ReadonlySet<string>): string {
  const words = name.toLowerCase().replace(/[^a-z0-9]+/g, '_');
  const slug = words.replace(/^_|_$/g, '').slice(0, 40);
  const id = /^[a-z]/.test(slug) ? slug : ['preset', slug].filter(Boolean).join('_');
  for (let number = 1; ; number++) {
    const numbered = number === 1 ? id : `${id}_${number}`;
    if (!taken.has(numbered)) return numbered;
  }
}

function noLenses(): LensesFile {
  return { schemaVersion: 1, lenses: [] };
}

function lensesPath(): string {
  return userDataFile('lenses.json');
}

// ---- Prompts

/** The lens's own prompt, else its base's, the meetings' or any other built-in lens's, in that order. */
export function lensPrompt(lens: Lens, key: string): PromptTemplate {
  const prompt = lensWithPrompt(lens, key)?.prompts[key];
  if (!prompt) throw new Error(`lens "${lens.id}" has no prompt for "${key}"`);
  return prompt;
}

/** The id under which the hosted AI service knows the prompt. */
export function cloudLensIdFor(lens: Lens, key: string): string {
  return lensWithPrompt(lens, key)?.id ?? lens.id;
}

function lensWithPrompt(lens: Lens, key: string): Lens | undefined {
  const base = DEFAULT_LENSES.filter(({ id }) => id === lens.basedOn);
  return [lens, ...base, MEETINGS_LENS, ...DEFAULT_LENSES].find(({ prompts }) =>
    Object.hasOwn(prompts, key),
  );
}

/**
 * Keeps `{{#key}}…{{/key}}` only when the variable has a text, then fills in `{{key}}`. Values are
 * never read as a template: a transcript may well hold double braces.
 */
export function renderPrompt(
  template: string,
  vars: Readonly<Record<string, string | undefined>>,
): string {
  const textOf = (key: string) => (Object.hasOwn(vars, key) ? vars[key] : undefined) ?? '';
  return template
    .replace(/\{\{#(\w+)\}\}([\s\S]*?)\{\{\/\1\}\}/g, (_, key, inside) =>
      textOf(key) ? inside : '',
    )
    .replace(/\{\{(\w+)\}\}/g, (_, key) => textOf(key));
}
