/** The few calls of the X11 client that the layer makes; the package brings no types. */
declare module 'x11' {
  export interface Client {
    on(event: 'event', listener: (event: XEvent) => void): void;
    on(event: 'error' | 'end', listener: (error?: Error) => void): void;
    require(
      extension: string,
      done: (error: Error | undefined, extension: Extension) => void,
    ): void;
    terminate(): void;
    stream: { unref?(): void };
    [request: string]: unknown;
  }
  export interface Extension {
    [request: string]: (...args: unknown[]) => void;
  }
  export interface XEvent {
    name: string;
    wid: number;
    /** Of a CreateNotify event. */
    x: number;
    keycode: number;
    time: number;
    /** The modifier and button state. */
    buttons: number;
    /** Of a DamageNotify event. */
    area: { x: number; y: number; w: number; h: number };
  }
  export interface Display {
    client: Client;
    screen: { root: number }[];
    min_keycode: number;
    max_keycode: number;
  }
  const x11: {
    createClient(
      options: { shm?: boolean },
      done: (error: Error | undefined, display: Display) => void,
    ): Client;
    keySyms: Record<string, { code: number }>;
  };
  export default x11;
}
