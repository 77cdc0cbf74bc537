import type { z } from 'zod';
import { type Channel, type ChannelInput, type ChannelReply, contracts } from '../shared/contracts';
import type { BenchRow } from './row';

/**
 * What a request costs between a window and the main process without the transport: both messages
 * turned into JSON, read again and checked where they arrive.
 */
export default async function (): Promise<BenchRow[]> {
  return [
    measure(
      'a transcript of 10,000 utterances',
      'transcription:get',
      { sessionId: 's' },
      {
        transcript: {
          language: 'en',
          speakers: [{ id: 'spk_self', label: 'You' }],
          utterances: Array.from({ length: 10_000 }, (_, index) => ({
            id: `u${index}`,
            speakerId: 'spk_self',
            startSec: index * 3.2,
            endSec: index * 3.2 + 2.9,
            text: `So for number ${index} we agreed to look at it again next week.`,
          })),
        },
      },
    ),
    measure(
      'a list of 1,000 sessions',
      'sessions:list',
      {},
      {
        items: Array.from({ length: 1000 }, (_, index) => sessionItem(index)),
      },
    ),
  ];
}

function measure<C extends Channel>(
  name: string,
  channel: C,
  input: ChannelInput<C>,
  reply: ChannelReply<C>,
): BenchRow {
  const { input: inputSchema, output: outputSchema } = contracts[channel];
  const cross = () => {
    inputSchema.parse(JSON.parse(JSON.stringify(input)));
    checkInPage(outputSchema, JSON.parse(JSON.stringify(reply)));
  };
  const first = elapsedMs(cross);
  const later = medianMs(cross);
  const check = medianMs(() => checkInPage(outputSchema, reply));
  return {
    name,
    value: ms(later),
    note: `${ms(check)} of it checking; the first time ${ms(first)}`,
  };
}

/** The page's content policy forbids compiling code, which is how schemas are checked fastest. */
function checkInPage(schema: z.ZodType, value: unknown): void {
  schema.parse(value, { jitless: true });
}

function medianMs(run: () => void): number {
  const times = Array.from({ length: 31 }, () => elapsedMs(run));
  return times.sort((a, b) => a - b)[15]!;
}

function elapsedMs(run: () => void): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}

function ms(value: number): string {
  return `${value.toFixed(1)} ms`;
}

function sessionItem(index: number): ChannelReply<'sessions:get'> {
  const id = `20260101T090000-${index.toString(16).padStart(6, '0')}`;
  return {
    session: {
      schemaVersion: 1,
      id,
      title: `Weekly meeting ${index}`,
      startedAt: '2026-01-01T09:00:00.000Z',
      endedAt: '2026-01-01T09:45:12.345Z',
      status: 'ready',
      sources: ['mic', 'system-audio', 'screenshots'],
      producedBy: 'orbelo@0.1.0',
      language: 'en',
      tags: ['weekly', 'team'],
      pauses: [{ pausedAtSec: 600, resumedAtSec: 660 }],
      screenshotIntervalSec: 1,
      capture: {
        sourceKind: 'desktop',
        sourceId: 'screen:0:0',
        maxWidth: 2000,
        quality: 'detailed',
      },
      space: 'business',
    },
    path: `/home/kari/.config/Orbelo/sessions/${id}`,
    mic: { count: 540, bytes: 86_400_000 },
    systemAudio: { count: 540, bytes: 86_400_000 },
    screenshots: { count: 310, bytes: 62_000_000 },
    video: { count: 0, bytes: 0 },
    firstScreenshotPath: 'screenshots/000000.jpg',
    thumbnailPath: null,
  };
}
