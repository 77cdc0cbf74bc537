import { setTimeout as delay } from 'node:timers/promises';
import type { ChatProvider } from './provider';

/** Answers offline. The main process never chats with it: it stands for "no language model". */
export const mockProvider: ChatProvider = {
  name: 'mock',
  async chat({ system = '', messages }) {
    const user = messages.at(-1)!.content;
    await delay(50 + Math.random() * 200);
    const text = reply(system, user);
    return {
      text,
      providerName: 'mock',
      modelUsed: 'mock-1',
      inputTokens: tokens(system + user),
      outputTokens: tokens(text),
    };
  },
};

function reply(system: string, user: string): string {
  const asked = user.toLowerCase();
  if (asked.includes('"title"') && asked.includes('json')) {
    return JSON.stringify({ title: 'Meeting summary (mock)' });
  }
  if (asked.includes('json array') || asked.includes('strict json')) {
    const isAboutTags = (system + asked).toLowerCase().includes('tag');
    return JSON.stringify(isAboutTags ? ['meeting', 'planning', 'sync', 'followup'] : []);
  }
  return [
    '[mock provider — no real LLM call]',
    ...(system ? [`system: ${shorten(system, 200)}`] : []),
    `you said: ${shorten(user, 400)}`,
  ].join('\n');
}

function shorten(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text;
}

function tokens(text: string): number {
  return Math.ceil(text.length / 4);
}
