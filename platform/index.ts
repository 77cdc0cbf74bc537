import { chromiumPlatform } from './chromium/index';

/**
 * What the main process may ask of the computer and its windows, in Orbelo's own terms.
 * Nothing outside `platform/` knows which browser or window system stands behind it.
 * What this computer can't do answers an honest "no", never a pretended "yes".
 */
export interface Platform {
  readonly app: App;
  readonly windows: Windows;
  readonly requests: Requests;
  readonly addresses: Addresses;
  readonly menu: Menu;
  readonly dialogs: Dialogs;
  readonly notifications: Notifications;
  readonly shortcuts: Shortcuts;
  readonly secureStorage: SecureStorage;
  readonly system: System;
  readonly screens: Screens;
  readonly privacy: Privacy;
  readonly updater: Updater;
  /**
   * Starts a script that lies beside the main script as a process of its own, which ends with this one.
   * The script hears its messages with `process.on('message')` and answers with `process.send`.
   */
  startHelperProcess(scriptPath: string, serviceName: string): HelperProcess;
}

export const platform: Platform = chromiumPlatform;

// ---- The application

export interface App {
  /** Decides the user data folder too, so it is set before anything reads that folder. */
  setName(name: string): void;
  readonly name: string;
  readonly version: string;
  readonly isPackaged: boolean;
  /** The arguments after the program's own name. */
  readonly args: readonly string[];
  /** `<per-user application data>/<name>`; unpackaged builds take ORBELO_USER_DATA instead when it is set. */
  userDataPath(): string;
  /** Whether another start, which only unpackaged builds allow, works in the same user data folder. */
  sharesUserData(): boolean;
  /** The folder that holds the program itself. */
  appPath(): string;
  /** Helper programs and models that ship with the program. */
  resourcesPath(): string;
  /** A folder of this run that only this user can read; it goes when the program ends. */
  tempPath(): string;
  locale(): string;
  /** The system's preferred languages, best first; empty when the system doesn't say. */
  preferredLanguages(): string[];
  versions(): { shell: string; browserEngine: string; scriptRuntime: string };
  /**
   * False when another start of this program already runs: that one has heard 'second-instance' by
   * then. While it is just ending, this waits and takes its place.
   */
  requestSingleInstanceLock(): Promise<boolean>;
  /**
   * Starts what shows the windows, so that it is ready by the time the first one is opened. Settles
   * when the secure storage can be asked.
   */
  start(): Promise<void>;
  /**
   * Runs the 'before-quit' listeners in the order they were added, closes the windows, then 'will-quit'.
   * Waits for what the listeners promise: a few seconds at first, half a minute at the end.
   */
  quit(): void;
  /** Ends it like `quit`, for a reason that the user is told in one sentence, and with a code that isn't 0. */
  fail(reason: string): void;
  /** Quits, and starts again. A page that holds something unsaved may stay, as when its window is closed. */
  restart(): Promise<void>;
  on<E extends keyof AppEvents>(event: E, listener: (...args: AppEvents[E]) => void): () => void;
}

export interface AppEvents {
  'before-quit': [];
  'will-quit': [];
  'second-instance': [args: string[], workingFolder: string];
  /** Only macOS hands links and files over like this; elsewhere they are arguments of a start. */
  'open-url': [url: string];
  'open-file': [path: string];
}

// ---- Windows

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Looks and manners are wishes: what the window system can't do, such as transparency, is left out. */
export interface WindowOptions {
  /** The page's query, which picks the window's role: `{}`, `{capture: '1'}`, `{hud: '1'}` and so on. */
  query: Record<string, string>;
  width: number;
  height: number;
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  /**
   * False: not to be seen before `show()`. Where windows can't be held back, it stays empty until its
   * page is there. `hidden` keeps it invisible for good.
   */
  show?: boolean;
  hidden?: boolean;
  backgroundColor?: string;
  title?: string;
  frame?: boolean;
  /** Where it can't be, a picture of what lies behind the window stands in. */
  transparent?: boolean;
  resizable?: boolean;
  movable?: boolean;
  focusable?: boolean;
  alwaysOnTop?: boolean;
  skipTaskbar?: boolean;
  visibleOnAllWorkspaces?: boolean;
  /** Mouse events pass through to what lies beneath. */
  clickThrough?: boolean;
  /** Only an edge this wide (px) is there; whatever lies inside it stays in sight. */
  edgeWidth?: number;
}

export interface Windows {
  /** Every window loads Orbelo's one page; the query tells it which role to play. */
  open(options: WindowOptions): AppWindow;
  /** Windows that aren't destroyed, oldest first. */
  all(): AppWindow[];
  focused(): AppWindow | null;
}

export interface AppWindow {
  readonly id: number;
  readonly query: Readonly<Record<string, string>>;
  show(options?: { activate?: boolean }): void;
  hide(): void;
  focus(): void;
  restore(): void;
  isMinimized(): boolean;
  isDestroyed(): boolean;
  close(): void;
  setBounds(bounds: Partial<Bounds>): void;
  bounds(): Promise<Bounds>;
  setZoom(factor: number): void;
  zoom(): number;
  reload(): void;
  openDeveloperTools(): void;
  /** The id under which this window appears among `screens.sources()`; null when the system doesn't tell. */
  captureSourceId(): Promise<string | null>;
  /** Sends one event to this window only. */
  send(wireName: string, value: unknown): void;
  on<E extends keyof WindowEvents>(
    event: E,
    listener: (...args: WindowEvents[E]) => void,
  ): () => void;
}

export interface WindowEvents {
  'ready-to-show': [];
  /** Its page begins anew, and has forgotten whatever it was told. */
  reloaded: [];
  console: [message: { level: string; text: string; source: string; line: number }];
  'load-failed': [failure: { code: number; description: string; url: string }];
  /** The page asked for a window or a page of someone else's; the layer has refused it. */
  'foreign-address': [url: string];
  focus: [];
  blur: [];
  /** Its page holds something that isn't stored yet, and stays. `leave` does all the same what was asked for. */
  'stays-open': [leave: () => void];
  closed: [];
}

// ---- Requests from the windows, and the files they show

export interface Requests {
  /** Serves requests from the top frame of Orbelo's own page only. Byte buffers arrive as ArrayBuffer. */
  handle(wireName: string, answer: (value: unknown, from: AppWindow) => unknown): void;
  removeHandler(wireName: string): void;
}

export interface AddressRequest {
  /** What follows the host, still percent-encoded, without the leading slash and the query. */
  path: string;
  /** Empty, or with its question mark. */
  query: string;
  method: string;
  /** Under their names in lower case. */
  headers: Record<string, string>;
}

export interface AddressResponse {
  status: number;
  headers: Record<string, string>;
  body: Buffer | string | NodeJS.ReadableStream;
}

export interface Addresses {
  /** Serves `https://<name>.invalid/…` to the windows; see `shared/mediaUrl.ts`. */
  serve(name: string, respond: (request: AddressRequest) => Promise<AddressResponse>): void;
  /** Sets the Referer header on the windows' HTTPS requests to one host. */
  setReferer(host: string, referer: string): void;
}

// ---- Menus, dialogs, notifications

export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'zoom'
  | 'close'
  | 'quit'
  | 'help'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'front';

export interface MenuItem {
  type?: 'normal' | 'separator';
  label?: string;
  role?: MenuRole;
  enabled?: boolean;
  /** Such as "CmdOrCtrl+Shift+R". An empty text takes the key of a role away. */
  accelerator?: string;
  submenu?: MenuItem[];
  click?: () => void;
}

export interface Menu {
  /**
   * Replaces the whole application menu. The layer's own texts, as those of items with a role and of
   * file dialogs, are in this language from now on.
   */
  set(items: MenuItem[], language?: 'en' | 'nb'): void;
}

export interface MessageBox {
  kind: 'information' | 'question';
  title?: string;
  message: string;
  detail?: string;
  /** A PNG file shown beside the text. */
  iconPath?: string;
  buttons: string[];
  defaultIndex?: number;
  cancelIndex?: number;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface Dialogs {
  /** Answers the index of the chosen button. Works without any window too. */
  message(box: MessageBox, parent?: AppWindow | null): Promise<number>;
  open(
    options: { title?: string; kind: 'file' | 'folder' | 'file-or-folder'; filters?: FileFilter[] },
    parent?: AppWindow | null,
  ): Promise<string | null>;
  save(
    options: { title?: string; defaultName: string; filters?: FileFilter[] },
    parent?: AppWindow | null,
  ): Promise<string | null>;
}

export interface Notifications {
  isSupported(): boolean;
  show(notification: { title: string; body: string }, onClick?: () => void): void;
}

export interface Shortcuts {
  /** False when the system or another program holds it; throws when the text names no key. */
  register(accelerator: string, onPress: () => void): Promise<boolean>;
  unregister(accelerator: string): void;
}

// ---- Secrets, the operating system, screens

export interface SecureStorage {
  /** Asked each time: a keyring can be locked. False means that secrets must be refused. */
  isAvailable(): boolean;
  /** Waits while the user is asked for the keyring's password, then says whether it is open. */
  unlock(): Promise<boolean>;
  encrypt(text: string): Buffer;
  decrypt(bytes: Buffer): string;
}

export interface System {
  /** Hands an http, https or mailto address to the system's program; refuses any other. */
  openAddress(url: string): Promise<void>;
  /** Opens a file or folder with its default program. */
  openPath(path: string): Promise<void>;
  /** Shows a file in the file manager. */
  revealPath(path: string): Promise<void>;
  moveToTrash(path: string): Promise<void>;
  copyText(text: string): Promise<void>;
}

export interface Display {
  id: string;
  bounds: Bounds;
  workArea: Bounds;
  scaleFactor: number;
}

export interface CaptureSource {
  /** "screen:<displayId>:0" or "window:<windowId>:0". */
  id: string;
  name: string;
  /** At most 640 × 360, as a PNG data URL. */
  thumbnail: string;
}

export interface Screens {
  displays(): Promise<Display[]>;
  displayNearestPointer(): Promise<Display>;
  /** Taking the thumbnails is most of the work: without them they are empty, and it takes no time. */
  sources(
    kinds: ('screen' | 'window')[],
    options?: { thumbnails?: boolean },
  ): Promise<CaptureSource[]>;
}

export type PrivacyStatus = 'granted' | 'denied' | 'not-determined' | 'restricted' | 'unsupported';

/** Questions that only macOS answers; everywhere else they are 'unsupported'. */
export interface Privacy {
  mediaAccess(kind: 'microphone' | 'screen'): PrivacyStatus;
  requestMicrophone(): Promise<boolean>;
  accessibility(prompt: boolean): PrivacyStatus;
  openSettings(pane: 'microphone' | 'screen' | 'accessibility'): Promise<void>;
}

// ---- Newer versions of the program

/** Finds, downloads and installs them, each only when it is asked to; what comes of it is told as events. */
export interface Updater {
  /**
   * Says where the feed lies. What an earlier run has downloaded is 'downloaded' at once, and removed
   * when it is of no more use.
   */
  start(feedBase: string): Promise<void>;
  /** For every request from now on, in place of earlier ones. */
  setRequestHeaders(headers: Record<string, string>): void;
  /** Tells 'offered' or 'none'; fails after it has told the 'error'. */
  check(): Promise<void>;
  /** Fetches what was offered last. A newer offer meanwhile ends it without a word. */
  download(): Promise<void>;
  /**
   * Has the system install what was downloaded, which asks the user, and then starts the program again in
   * its new version. Whoever refuses keeps the program as it is. Fails when it can't be installed.
   */
  installAndRestart(): Promise<void>;
  on(listener: (event: UpdaterEvent) => void): () => void;
}

export type UpdaterEvent =
  | { kind: 'offered'; version: string; releaseDate?: string; notes?: string }
  | { kind: 'none' }
  | { kind: 'progress'; percent: number }
  /** It is whole, and comes from the maker. */
  | { kind: 'downloaded'; version: string }
  | { kind: 'error'; error: unknown };

export interface HelperProcess {
  /** Messages are plain JSON values and arrive in order. */
  postMessage(message: unknown): void;
  kill(): void;
  on(event: 'message', listener: (message: unknown) => void): void;
  on(event: 'exit', listener: (code: number | null) => void): void;
}
