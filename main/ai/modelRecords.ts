import { z } from 'zod';
import { isRecord } from '../../shared/isRecord';
import { cut } from '../store/foundations';

// Finding records in what a language model writes. Even good models surround a list with remarks,
// forget its brackets, or put one id where a list of them belongs.

/**
 * All records in the text, whether they stand in a list, in an object around it, one to a line or
 * alone; those of a list that was cut off too. Only a text that plainly holds an empty list gives an
 * empty one. Null when there is nothing to go by.
 */
export function findRecords<T>(text: string, record: z.ZodType<T>): T[] | null {
  const { spans, isCutOff } = bracketSpans(text);
  const values = spans.map(softParse);
  const found = values.flatMap((value) => recordsIn(value, record));
  if (found.length > 0) return found;
  const isEmpty =
    !isCutOff &&
    values.some(isEmptyList) &&
    values.every((value, index) => isEmptyList(value) || !spans[index]!.includes('{'));
  return isEmpty ? [] : null;
}

/** For the servers that hold a model to a form. Limits are left out: they make its work much slower. */
export function jsonSchemaOf(record: z.ZodType): Record<string, unknown> {
  const { $schema, ...schema } = z.toJSONSchema(record, {
    io: 'input',
    unrepresentable: 'any',
    override: ({ jsonSchema }) => {
      for (const limit of LIMITS) delete jsonSchema[limit];
    },
  });
  return schema;
}

const LIMITS = [
  'minLength',
  'maxLength',
  'pattern',
  'minItems',
  'maxItems',
  'minimum',
  'maximum',
] as const;

/** Every outermost pair of brackets that closes. One pass, since a model may write brackets for ever. */
function bracketSpans(text: string): { spans: string[]; isCutOff: boolean } {
  const open: number[] = [];
  const isOpen = { '[': 0, '{': 0 };
  const spans: { start: number; end: number }[] = [];
  let isInString = false;
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!;
    if (isInString) {
      if (character === '\\') at++;
      // A quotation mark among the words around the JSON holds only until the line ends.
      else if (character === '"' || character === '\n') isInString = false;
    } else if (character === '"') {
      isInString = open.length > 0;
    } else if (character === '[' || character === '{') {
      open.push(at);
      isOpen[character]++;
    } else if (character === ']' || character === '}') {
      const opening = character === ']' ? '[' : '{';
      if (isOpen[opening] === 0) continue;
      let start: number;
      do {
        start = open.pop()!;
        isOpen[text[start] as '[' | '{']--;
      } while (text[start] !== opening);
      while (spans.length > 0 && spans.at(-1)!.start > start) spans.pop();
      spans.push({ start, end: at + 1 });
    }
  }
  return {
    spans: spans.map(({ start, end }) => text.slice(start, end)),
    isCutOff: open.length > 0,
  };
}

/** Undefined when the text isn't JSON, even without its trailing commas. */
function softParse(text: string): unknown {
  for (const candidate of [text, text.replace(/,(?=\s*[}\]])/g, '')]) {
    try {
      return JSON.parse(candidate);
    } catch {
      // The next one may do.
    }
  }
  return undefined;
}

const DEEPEST = 5;

/** What holds records is the list around them, also when it looks like one itself. */
function recordsIn<T>(value: unknown, record: z.ZodType<T>, depth = 0): T[] {
  if (depth > DEEPEST) return [];
  const inside = Array.isArray(value)
    ? value
    : Object.values(isRecord(value) ? value : {}).filter((member) => typeof member === 'object');
  const found = inside.flatMap((one) => recordsIn(one, record, depth + 1));
  if (found.length > 0 || Array.isArray(value)) return found;
  const read = record.safeParse(bend(value, record));
  return read.success ? [read.data] : [];
}

/** `[]`, or an object with nothing but such lists. */
function isEmptyList(value: unknown): boolean {
  if (Array.isArray(value)) return value.length === 0;
  const members = isRecord(value) ? Object.values(value) : [];
  return members.length > 0 && members.every(isEmptyList);
}

/**
 * Brings a value closer to what the schema asks for: one thing becomes a list of one, a number a text,
 * a long text a shorter one, and an optional member that still doesn't fit is left out.
 */
function bend(value: unknown, schema: z.core.$ZodType): unknown {
  if (schema instanceof z.ZodPipe) return bend(value, schema.in);
  if (schema instanceof z.ZodOptional || schema instanceof z.ZodDefault) {
    const bent = bend(value, schema.unwrap());
    return bent !== '' && schema.safeParse(bent).success ? bent : undefined;
  }
  if (schema instanceof z.ZodObject) {
    if (!isRecord(value)) return value;
    const members = Object.entries(schema.shape as Record<string, z.core.$ZodType>);
    const bent = members.map(([key, member]) => [key, bend(value[key], member)]);
    return Object.fromEntries(bent.filter(([, member]) => member !== undefined));
  }
  if (schema instanceof z.ZodArray) {
    const { element } = schema;
    const list = Array.isArray(value) ? value : [value];
    return list.map((one) => bend(one, element)).filter((one) => z.safeParse(element, one).success);
  }
  if (schema instanceof z.ZodEnum) {
    const named = String(value).trim().toLowerCase();
    return schema.options.find((option) => String(option).toLowerCase() === named) ?? value;
  }
  if (schema instanceof z.ZodString) {
    const text = typeof value === 'number' ? String(value) : value;
    return typeof text === 'string' ? cut(text.trim(), schema.maxLength ?? Infinity).trim() : text;
  }
  if (schema instanceof z.ZodNumber) {
    return typeof value === 'string' && value.trim() ? Number(value) : value;
  }
  return value;
}
