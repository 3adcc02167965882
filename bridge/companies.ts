/** Records of the company services that cross the bridge between the main process and its pages. */

import type { ReleaseChannel } from "./shell";

/** Under this name a page keeps the number of the company that its window shows. */
export const ACTIVE_SIREN = "activeSiren";

export interface CompanyEntry {
  /** Nine digits, unique among the companies of a release channel. */
  readonly siren: string;
  /** As given at creation. */
  readonly name: string | null;
  /** ISO time in UTC. */
  readonly created_at: string;
  /** Absolute path of the working folder. */
  readonly workdir: string;
  /** The user's own folder in which pieces arrive. */
  readonly pieces_folder: string | null;
}

/** Connection URI of a company's database. It carries the password: never log or show it. */
export type PostgresDsn = string;

export interface RunningDatabase {
  readonly siren: string;
  readonly port: number;
}

export interface PostgresConnectionTest {
  readonly success: true;
  /** The server's own words. */
  readonly version: string;
  readonly error: null;
  readonly dsn: PostgresDsn;
}

export type PostgresHealthEvent =
  | {
      readonly status: "ok";
      readonly siren: string;
      readonly port: number;
      readonly latency_ms: number;
    }
  | {
      readonly status: "failed";
      readonly siren: string;
      readonly port: number;
      readonly error: string;
      /** Since the last success or the start. */
      readonly consecutive_failures: number;
    }
  /** Another company was opened, or this one deleted, perhaps in another window. */
  | { readonly status: "closed"; readonly siren: string; readonly port: number }
  /** A backup has taken the place of its books: whatever windows show of them is old. */
  | { readonly status: "restored"; readonly siren: string }
  /** The disk had them no more: empty ones have taken their place. */
  | { readonly status: "lost"; readonly siren: string };

export const backupFrequencies = ["daily", "weekly", "monthly"] as const;

export type BackupFrequency = (typeof backupFrequencies)[number];

export interface AutoBackupSettings {
  readonly enabled: boolean;
  readonly frequency: BackupFrequency;
  /** ISO time of the last automatic backup. */
  readonly lastBackup: string | null;
}

/** What a page can set: the time of the last backup is not its to tell. */
export type AutoBackupChoice = Pick<AutoBackupSettings, "enabled" | "frequency">;

/** What a backup says of itself. */
export interface BackupManifest {
  readonly siren: string;
  readonly name: string | null;
  /** ISO time at which it was written. */
  readonly date: string | null;
}

export type RestoreOutcome =
  | { readonly status: "restored" }
  /** Nothing was changed: what the backup would replace could not be copied first. */
  | { readonly status: "uncopied"; readonly reason: string };

/** A company that another release channel holds and this one could import. */
export interface ChannelImportCandidate {
  readonly siren: string;
  readonly name: string | null;
  readonly created_at: string;
  readonly sourceChannel: ReleaseChannel;
}

export interface PieceFile {
  readonly path: string;
  readonly filename: string;
  /** Lower-case hexadecimal digest of the content. */
  readonly sha256: string;
  readonly mtime_ms: number;
  readonly size: number;
}

/** Every piece found in the watched folder, sorted by path. */
export interface PiecesDetectedEvent {
  readonly siren: string;
  readonly folder: string;
  readonly files: readonly PieceFile[];
}

/** A copy of what the user dropped into the chat, where the agent can read it. */
export type ChatDrop = {
  readonly path: string;
  /** Names of the files in a folder or archive that the agent doesn't get. */
  readonly refused?: readonly string[];
} & (
  | { readonly kind: "file" | "directory" }
  | {
      readonly kind: "archive";
      /** Folder of the extracted files. */
      readonly extractedPath: string;
    }
);

export interface FolderEntry {
  readonly name: string;
  readonly path: string;
  readonly is_dir: boolean;
}
