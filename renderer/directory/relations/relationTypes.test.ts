import { expect, test } from 'vitest';
import { DEFAULT_RELATION_TYPES } from '../../../shared/relations';
import i18n from '../../data/i18n';
import { storedWord } from '../../data/relationWords';
import { reworded, shownType } from './relationTypes';

test('built-in types speak Norwegian, and are stored as they were', async () => {
  const { default: texts } = await import('../../../shared/nb.json');
  i18n.addResourceBundle('nb', 'translation', texts);
  await i18n.changeLanguage('nb');
  const [worksAt] = DEFAULT_RELATION_TYPES;
  const own = { ...worksAt!, inverseVerb: 'pays' };
  expect(shownType(own)).toMatchObject({ forwardVerb: 'jobber i', inverseVerb: 'pays' });
  for (const type of DEFAULT_RELATION_TYPES) {
    expect(reworded(shownType(type), storedWord)).toEqual(type);
  }
});
