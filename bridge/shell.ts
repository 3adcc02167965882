/** Records of the application shell that cross the bridge between the main process and its pages. */

export const releaseChannels = ["dev", "beta", "prod"] as const;

export type ReleaseChannel = (typeof releaseChannels)[number];

/** Where the start stands, as waiting pages follow it. */
export interface InitStep {
  readonly phase: "server_waiting" | "sqlite_waiting" | "done";
}

/** How a page reaches the agent server on this machine. */
export interface LocalServerCredentials {
  readonly url: string;
  readonly username: string;
  readonly password: string;
}

export interface WindowConfig {
  readonly updaterEnabled: boolean;
  readonly version: string;
}

/** First migration of the agent server's own database. */
export type MigrationProgress =
  { readonly type: "InProgress"; readonly value: number } | { readonly type: "Done" };

export interface UpdateCheckResult {
  readonly updateAvailable: boolean;
  readonly version?: string;
  readonly releaseName?: string;
  readonly releaseNotes?: string;
  readonly failed?: true;
}

export interface DirectoryPickerOptions {
  readonly multiple?: boolean;
  readonly title?: string;
  readonly defaultPath?: string;
}

export interface FilePickerOptions extends DirectoryPickerOptions {
  /** Folders may be chosen too. */
  readonly directories?: boolean;
  /** Without dots. */
  readonly extensions?: readonly string[];
}

export type SavePickerOptions = Pick<DirectoryPickerOptions, "title" | "defaultPath">;

/** One path, several when `multiple` was asked for, null when the user cancelled. */
export type PickedPaths = string | string[] | null;

export interface ClipboardImage {
  /** PNG bytes. */
  readonly buffer: Uint8Array;
  readonly width: number;
  readonly height: number;
}

export interface TitlebarTheme {
  readonly mode: "light" | "dark";
}

const desktopMenuActions = [
  "edit.undo",
  "edit.redo",
  "edit.cut",
  "edit.copy",
  "edit.paste",
  "edit.delete",
  "edit.selectAll",
  "view.reload",
  "view.toggleDevTools",
  "view.resetZoom",
  "view.zoomIn",
  "view.zoomOut",
  "view.toggleFullscreen",
  "window.new",
  "window.minimize",
  "window.toggleMaximize",
  "window.close",
  "app.relaunch",
] as const;

/** Entries of the in-window menu that the main process carries out. */
export type DesktopMenuAction = (typeof desktopMenuActions)[number];

/** A POST to an agent server. */
export interface LastRequest {
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
}
