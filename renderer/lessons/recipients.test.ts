import { expect, test } from 'vitest';
import { mergeRecipients } from './recipients';

const ten = Array.from({ length: 10 }, (_, index) => `s${index}@school.example`);

test.each([
  {
    text: '"Berg, Ida" <Ida@School.example>; Jonas Lie <jonas@school.example>,\nmailto:ada@x.no.',
    gives: { recipients: ['ida@school.example', 'jonas@school.example', 'ada@x.no'] },
  },
  { text: 'ida@x.no IDA@X.NO', gives: { recipients: ['ida@x.no'] } },
  { text: 'ida a@b.c a@@b.no', gives: { invalid: ['ida', 'a@b.c', 'a@@b.no'] } },
  { text: `${'a'.repeat(250)}@x.no`, gives: { invalid: [`${'a'.repeat(250)}@x.no`] } },
  {
    text: 'new@x.no s1@school.example',
    existing: ten,
    gives: { recipients: ten, overflow: ['new@x.no'] },
  },
])('of $text', ({ text, existing = [], gives }) => {
  const nobody = { recipients: [], invalid: [], overflow: [] };
  expect(mergeRecipients(existing, text)).toEqual({ ...nobody, ...gives });
});
