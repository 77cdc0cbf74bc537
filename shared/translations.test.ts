import { createInstance } from 'i18next';
import { describe, expect, test } from 'vitest';
import en from './en.json';
import nb from './nb.json';
import { DEFAULT_RELATION_TYPES } from './relations';
import { type TextKey, translatorOptions } from './translations';

type Texts = { [name: string]: string | Texts };

/** Each full key with its text. */
function textsOf(texts: Texts, prefix = ''): [string, string][] {
  return Object.entries(texts).flatMap(([name, text]): [string, string][] =>
    typeof text === 'string' ? [[prefix + name, text]] : textsOf(text, `${prefix}${name}.`),
  );
}

const placeholdersOf = (texts: Texts) =>
  textsOf(texts).map(([key, text]) => [key, [...new Set(text.match(/\{\{\w+\}\}/g))].sort()]);

describe('the catalogs', () => {
  test('hold the same keys in the same order, each with the same placeholders', () => {
    expect(placeholdersOf(nb)).toEqual(placeholdersOf(en));
  });

  test('give counted texts both forms, and no bare one', () => {
    const texts = new Map(textsOf(en));
    const bases = [...texts.keys()].flatMap((key) => key.match(/^(.+)_(?:one|other)$/)?.[1] ?? []);
    for (const base of bases) {
      expect(texts.has(base), base).toBe(false);
      expect(texts.get(`${base}_one`), base).toContain('{{count}}');
      expect(texts.get(`${base}_other`), base).toContain('{{count}}');
    }
  });

  test('have every word of the built-in relation types as it is stored', () => {
    const words = new Set(textsOf(en.relations.builtin).map(([, text]) => text));
    const stored = DEFAULT_RELATION_TYPES.flatMap((type) => [
      ...[type.name, type.forwardVerb, type.inverseVerb, type.description],
      ...type.properties.flatMap(({ label, placeholder }) => [label, placeholder]),
    ]);
    expect(stored.filter((word) => word !== undefined && !words.has(word))).toEqual([]);
  });
});

describe('a translator', () => {
  const { t } = createInstance(translatorOptions('en'), () => {});

  test.each([
    { key: 'quiz.progress.attempts', values: { count: 1 }, text: '1 attempt' },
    { key: 'quiz.progress.attempts', values: { count: 2 }, text: '2 attempts' },
    { key: 'quiz.progress.attempts', values: { count: 0 }, text: '0 attempts' },
    { key: 'quiz.progress.attempts_one', values: { count: 5 }, text: '5 attempt' },
    { key: 'reminders.due', values: { count: 1 }, text: 'You have 1 card due today.' },
    {
      key: 'folder.openNamed',
      values: { name: '<b> & $t(nav.people) {{name}}' },
      text: 'Open <b> & $t(nav.people) {{name}}',
    },
    { key: 'settings.ai.tipLlama', values: {}, text: '' },
    { key: 'session.owner.tooltipYou', values: {}, text: 'You · ' },
    { key: 'nowhere.to: be.found', values: {}, text: 'nowhere.to: be.found' },
  ])('gives "$text" for $key', ({ key, values, text }) => {
    // Also keys that no catalog holds.
    expect(t(key as TextKey, values)).toBe(text);
  });

  test('takes a text that the chosen language lacks from English', () => {
    const options = translatorOptions('nb');
    const { t } = createInstance(
      { ...options, resources: { ...options.resources, nb: {} } },
      () => {},
    );
    expect(t('common.save')).toBe('Save');
  });
});
