import type { ZodType } from 'zod';
import type { Channel } from '../shared/contracts';
import type { EventName } from '../shared/events';

/**
 * The same table as `shared/contracts.ts`. Making all schemas would hold up a window's first picture,
 * so each area's are made when one of its requests is first sent. What is asked first stands on top.
 */
const AREAS = [
  async () => (await import('../shared/contracts/app')).app,
  async () => (await import('../shared/contracts/folders')).folders,
  async () => (await import('../shared/contracts/sessions')).sessions,
  async () => (await import('../shared/contracts/recording')).recording,
  async () => (await import('../shared/contracts/models')).models,
  async () => (await import('../shared/contracts/search')).search,
  async () => (await import('../shared/contracts/transcription')).transcription,
  async () => (await import('../shared/contracts/sessionItems')).sessionItems,
  async () => (await import('../shared/contracts/readings')).readings,
  async () => (await import('../shared/contracts/directory')).directory,
  async () => (await import('../shared/contracts/study')).study,
  async () => (await import('../shared/contracts/sharing')).sharing,
];

type Listed = keyof UnionToIntersection<Awaited<ReturnType<(typeof AREAS)[number]>>>;
type UnionToIntersection<U> = (U extends U ? (u: U) => 0 : never) extends (i: infer I) => 0 ? I : 0;
// Fails the type check when an area is missing above.
true satisfies [Channel] extends [Listed] ? true : false;

export async function outputSchema(channel: Channel): Promise<ZodType> {
  await import('../shared/zodWithoutEval');
  for (const load of AREAS) {
    const area: Partial<Record<Channel, { output: ZodType }>> = await load();
    const contract = area[channel];
    if (contract) return contract.output;
  }
  throw new Error(`there is no request "${channel}"`);
}

export async function eventSchema(name: EventName): Promise<ZodType> {
  await import('../shared/zodWithoutEval');
  return (await import('../shared/events')).events[name];
}
