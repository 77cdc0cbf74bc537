import { expect, test } from 'vitest';
import { type Turn, turnAt, turnsOf } from './turns';

const textOf = (turn?: Turn) => turn?.sentences.map(({ text }) => text).join(' ');

test('a transcript reads in paragraphs, which end with a speaker, a silence, a minute or a name', () => {
  const said = (speakerId: string, startSec: number, endSec: number, text: string) => ({
    id: text,
    speakerId,
    startSec,
    endSec,
    text: ` ${text} `,
  });
  const turns = turnsOf([
    said('you', 1, 3, 'Shall we?'),
    said('you', 3.5, 5, 'Yes.'),
    said('others', 5, 30, 'The quay'),
    said('others', 30, 62, 'is ready'),
    said('others', 62, 70, 'in May.'),
    said('others', 80, 82, 'Good.'),
    said('others', 82, 84, 'Åse Lie: Done.'),
  ]);
  expect(turns.map((turn) => [turn.startSec, textOf(turn)])).toEqual([
    [1, 'Shall we? Yes.'],
    [5, 'The quay is ready'],
    [62, 'in May.'],
    [80, 'Good.'],
    [82, 'Åse Lie: Done.'],
  ]);
  expect([0, 61, 81].map((sec) => textOf(turnAt(turns, sec)))).toEqual([
    'Shall we? Yes.',
    'The quay is ready',
    'Good.',
  ]);
});
