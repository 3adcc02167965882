/**
 * What the main process may ask of the desktop: one interface, so that nothing above it
 * knows how windows are made.
 */
export interface Shell {
  readonly app: ShellApp;
  readonly windows: ShellWindows;
  readonly messages: PageMessages;
  readonly dialogs: SystemDialogs;
  readonly system: SystemServices;
  readonly secrets: SecretStore;
}

export type Platform = "windows" | "macos" | "linux";

interface ShellFolders {
  /** Parent of the per-user application folders. */
  readonly appData: string;
  readonly resources: string;
  readonly downloads: string;
  readonly crashDumps: string;
}

export interface ShellApp {
  readonly platform: Platform;
  readonly packaged: boolean;
  readonly version: string;
  readonly folders: ShellFolders;
  /**
   * Fixes who the application is; to be called first. Like `ready` it fails with a `StartError`
   * when the machine lacks what the application needs.
   */
  identify(identity: { name: string; id: string; userData: string; sessionData?: string }): void;
  /** Extra switches of the web view, before `ready`. */
  appendSwitch(name: string, value?: string): void;
  /** False when another instance runs: that one has then received this start's arguments. */
  lock(onSecondStart: (args: string[]) => void): Promise<boolean>;
  onOpenUrl(listener: (url: string) => void): void;
  registerScheme(scheme: string): Promise<void>;
  ready(): Promise<void>;
  /** Runs when the windows have closed, whatever ends the application; the end waits for what it returns. */
  onQuit(listener: () => Promise<void>): void;
  quit(code?: number): Promise<void>;
  exit(code: number): never;
  /** Quits, then starts the application again, unless its user stays for what he hasn't saved. */
  relaunch(): Promise<void>;
  spawnUtility(script: string, options: UtilityOptions): UtilityProcess;
}

export interface UtilityOptions {
  readonly serviceName: string;
  readonly cwd: string;
  /** The whole environment of the process: nothing is added to it. */
  readonly env: Record<string, string>;
}

/** A child process with a message channel; its script finds the other end in `process.parentPort`. */
export interface UtilityProcess {
  post(message: unknown): void;
  kill(): void;
  onMessage(listener: (message: unknown) => void): () => void;
  onOutput(listener: (stream: "stdout" | "stderr", text: string) => void): () => void;
  onError(listener: (error: Error) => void): () => void;
  onExit(listener: (code: number, reason: string) => void): () => void;
}

/** Without a place the window opens in the middle of the screen. */
export interface Bounds {
  readonly x?: number;
  readonly y?: number;
  readonly width: number;
  readonly height: number;
  /** The other values then are those that the window returns to. */
  readonly maximised?: boolean;
}

export interface WindowOptions {
  /** Page file inside the renderer folder, "index.html" for instance. */
  readonly page: string;
  readonly bounds: Bounds;
  readonly background?: string;
  readonly resizable?: boolean;
  /** What the page finds in its session storage. */
  readonly session?: Readonly<Record<string, string>>;
}

export interface ShellWindows {
  /** Everything that pages are and may do; to be called once before the first window. */
  configure(options: PageOptions): void;
  open(options: WindowOptions): Promise<ShellWindow>;
  all(): readonly ShellWindow[];
}

export interface PageOptions {
  /** Folder of the page files, served under the application's own origin only. */
  readonly folder: string;
  /** Source of the script that runs in each page before its own code. */
  readonly bridgeScript: string;
  readonly isExternalUrl: (url: string) => boolean;
  /** Beginnings of addresses that do not let pages call them: the main process asks in their place. */
  readonly interceptRequests: readonly string[];
  readonly onConsole: (level: "info" | "warn" | "error", text: string) => void;
  readonly onZoomGesture: (window: ShellWindow, direction: "in" | "out") => void | Promise<void>;
}

export interface ShellWindow {
  readonly id: number;
  readonly closed: boolean;
  readonly focused: boolean;
  /** Its page shows a first picture. One that nobody can see may never come to it. */
  readonly painted: Promise<void>;
  bounds(): Promise<Bounds>;
  /** What the page keeps in its session storage, which ends with the window. */
  session(): Promise<Record<string, string>>;
  zoomFactor(): number;
  setZoomFactor(factor: number): Promise<void>;
  show(): Promise<void>;
  focus(): Promise<void>;
  reload(): Promise<void>;
  /** Has the user decide about what he typed and didn't save; false when he stays. */
  leave(): Promise<boolean>;
  /** Asks nobody. */
  close(): Promise<void>;
  minimise(): Promise<void>;
  toggleMaximise(): Promise<void>;
  toggleFullScreen(): Promise<void>;
  /** Editing commands ("copy", "paste", "undo") carried out in the page. */
  edit(command: string): Promise<void>;
  /** PNG bytes of the clipboard's image, read with the page's own grant. */
  readClipboardImage(): Promise<{ png: Uint8Array; width: number; height: number } | null>;
  /** Pushes an event to the page; lost when the page does not listen. */
  push(channel: string, payload: unknown): void;
  on(event: "focus" | "blur" | "closed" | "moved", listener: () => void): () => void;
}

/** Messages of the pages. A handler sees only calls from the main frame of an application page. */
export interface PageMessages {
  handle(channel: string, handler: (caller: ShellWindow, ...args: unknown[]) => unknown): void;
  on(channel: string, listener: (caller: ShellWindow, ...args: unknown[]) => void): void;
}

export interface SystemDialogs {
  chooseFolders(options: PickerOptions): Promise<string[]>;
  chooseFiles(options: PickerOptions): Promise<string[]>;
  saveFile(options: Pick<PickerOptions, "title" | "defaultPath">): Promise<string | null>;
  /** The index of the button chosen. */
  message(options: { message: string; detail?: string; buttons: string[] }): Promise<number>;
}

/** An empty list of answers means that the user cancelled. */
export interface PickerOptions {
  readonly title: string;
  readonly defaultPath?: string;
  readonly multiple?: boolean;
  readonly directories?: boolean;
  readonly extensions?: readonly string[];
}

export interface SystemServices {
  openExternal(url: string): Promise<void>;
  /** The system's error text, empty when it succeeded. */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): Promise<void>;
  notify(title: string, body: string): void;
}

/** Secrets under the protection of the user's account; kept for this run only where there is none. */
export interface SecretStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
}
