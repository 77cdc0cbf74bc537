import { expect, test } from 'vitest';
import { parseTitleResponse } from './titleSuggestion';

test.each([
  ['Title: Budget review.', 'Budget review'],
  ['"Q3 launch plan"', 'Q3 launch plan'],
  ['```json\n{"title": "Hiring plan!"}\n```', 'Hiring plan'],
  ['\nVendor contract\nIt is about vendors.', 'Vendor contract'],
  ['# **Title:** "The harbour"', 'The harbour'],
  ['**“Tittel: *C# og Go*”**', 'C# og Go'],
  ["I'm sorry, but I cannot help", null],
  ['Here is a title: Budget', null],
  ['Why i cannot wait', null],
  ['Iceland cannot wait', 'Iceland cannot wait'],
  ['Ok', null],
  [`${'Long '.repeat(30)}`, 'Long '.repeat(16).trim()],
])('%j is the title %j', (answer, title) => {
  expect(parseTitleResponse(answer)).toBe(title);
});
