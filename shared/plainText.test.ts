import { expect, test } from 'vitest';
import { markdownToPlainText } from './plainText';

test.each([
  ['> Quote\n\n\n1. One\n\n  + [Two](https://a.b) ![x](y)', 'Quote\n\n1. One\n- Two (https://a.b)'],
  ['```sh\nrun\n```\n_so_ ***it*** `is_`', 'run\nso it is_'],
  [
    'plan_2024_final.pdf, 2 * 3 * 4, draft\\_1 & <b> https://a.b',
    'plan_2024_final.pdf, 2 * 3 * 4, draft_1 & <b> https://a.b',
  ],
])('%j reads without its marks', (markdown, text) =>
  expect(markdownToPlainText(markdown)).toBe(text),
);
