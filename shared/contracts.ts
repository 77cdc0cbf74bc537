import type { z } from 'zod';
import { app } from './contracts/app';
import { directory } from './contracts/directory';
import { folders } from './contracts/folders';
import { models } from './contracts/models';
import { readings } from './contracts/readings';
import { recording } from './contracts/recording';
import { search } from './contracts/search';
import { sessionItems } from './contracts/sessionItems';
import { sessions } from './contracts/sessions';
import { sharing } from './contracts/sharing';
import { study } from './contracts/study';
import { transcription } from './contracts/transcription';

/**
 * Every request that a window may send. The main process checks the input before a handler sees it,
 * the bridge checks the output before the window does. Both ends drop keys that aren't listed.
 */
export const contracts = {
  ...app,
  ...models,
  ...recording,
  ...sessions,
  ...transcription,
  ...sessionItems,
  ...readings,
  ...folders,
  ...search,
  ...directory,
  ...study,
  ...sharing,
} satisfies Record<`${string}:${string}`, { input: z.ZodType; output: z.ZodType }>;

type Contracts = typeof contracts;

export type Channel = keyof Contracts;

/** What a window sends. */
export type ChannelInput<C extends Channel> = z.input<Contracts[C]['input']>;
/** The same as the handler gets it, checked and with defaults filled in. */
export type ChannelRequest<C extends Channel> = z.output<Contracts[C]['input']>;
/** What the handler answers. */
export type ChannelReply<C extends Channel> = z.input<Contracts[C]['output']>;
/** The same as the window gets it, checked and with defaults filled in. */
export type ChannelOutput<C extends Channel> = z.output<Contracts[C]['output']>;
