import type { ChannelInput } from '../../../shared/contracts';
import type { RelationTypeWire } from '../../../shared/records';
import type { TextKey } from '../../../shared/translations';

/** A relation type while somebody writes it. */
export type TypeForm = Required<Omit<RelationTypeWire, 'builtin' | 'createdAt'>>;
export type TypeProperty = TypeForm['properties'][number];

export function newForm(existing?: RelationTypeWire): TypeForm {
  return {
    id: '',
    name: '',
    forwardVerb: '',
    inverseVerb: '',
    aKind: 'person',
    bKind: 'organisation',
    properties: [],
    color: 'sky',
    ...existing,
    description: existing?.description ?? '',
    symmetric: existing?.symmetric ?? false,
  };
}

/** The id that a new type gets from its name; it may have to be mended by hand. */
export function nameToId(name: string): string {
  return name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
    .slice(0, 64);
}

/** With a key that no other field has. */
export function withNewProperty(properties: TypeProperty[]): TypeProperty[] {
  const numbers = properties.map(({ key }) => Number(/^field_(\d+)$/.exec(key)?.[1] ?? 0));
  const number = Math.max(properties.length, ...numbers) + 1;
  return [...properties, { key: `field_${number}`, label: '', type: 'text' }];
}

const KEY = /^[a-z][a-z0-9_]*$/;

/** What has to be mended before the type can be saved, as a text and its values. */
export function problemOf(form: TypeForm): [key: TextKey, values?: Record<string, string>] | null {
  const { id, name, forwardVerb, inverseVerb, properties } = form;
  if (![name, forwardVerb, inverseVerb].every((text) => text.trim())) {
    return ['relations.typeEditor.errorRequired'];
  }
  if (!KEY.test(id)) return ['relations.typeEditor.errorInvalidId'];
  const keys = new Set<string>();
  for (const { key, label } of properties) {
    if (!KEY.test(key)) {
      return ['relations.typeEditor.errorPropertyKey', { name: label || key }];
    }
    if (!label.trim()) return ['relations.typeEditor.errorPropertyLabel', { key }];
    // Both would show and change one value.
    if (keys.has(key)) return ['relations.typeEditor.errorPropertyTwice', { key }];
    keys.add(key);
  }
  return null;
}

/** Only records of one kind can be linked without a direction. */
export function canBeSymmetric({ aKind, bKind }: Pick<TypeForm, 'aKind' | 'bKind'>): boolean {
  return aKind === bKind;
}

export function requestOf(form: TypeForm): ChannelInput<'relationTypes:create'> {
  const { id, aKind, bKind, color, symmetric } = form;
  return {
    ...{ id, aKind, bKind, color },
    name: form.name.trim(),
    forwardVerb: form.forwardVerb.trim(),
    inverseVerb: form.inverseVerb.trim(),
    description: form.description.trim(),
    properties: form.properties.map(({ placeholder = '', ...field }) => ({
      ...field,
      label: field.label.trim(),
      ...(placeholder.trim() && { placeholder: placeholder.trim() }),
    })),
    ...(canBeSymmetric(form) && { symmetric }),
  };
}
