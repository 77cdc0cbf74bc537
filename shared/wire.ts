export const IPC_CHANNEL_PREFIX = 'orbelo';

/** The name under which a request travels between a window and the main process. */
export function wireChannel(channel: string): string {
  return `${IPC_CHANNEL_PREFIX}:${channel}`;
}

export function wireEvent(event: string): string {
  return wireChannel(`event:${event}`);
}
