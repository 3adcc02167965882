/** Agent servers inside WSL distributions, as pages see them. */
export interface WslServerState {
  readonly runtime: WslRuntime | null;
  readonly installed: readonly InstalledDistro[];
  readonly online: readonly OnlineDistro[];
  readonly distroProbes: Readonly<Record<string, DistroProbe>>;
  readonly ferrolinChecks: Readonly<Record<string, FerrolinCheck>>;
  /** Windows must restart before WSL works. */
  readonly pendingRestart: boolean;
  readonly servers: readonly { readonly config: WslServer; readonly runtime: WslServerRuntime }[];
  readonly job: WslJob | null;
}

export interface WslRuntime {
  readonly available: boolean;
  readonly version: string | null;
  readonly error: string | null;
}

export interface InstalledDistro {
  readonly name: string;
  readonly state: string;
  readonly version: number;
  readonly isDefault: boolean;
}

export interface OnlineDistro {
  readonly name: string;
  readonly label: string;
}

export interface DistroProbe {
  readonly name: string;
  readonly canExecute: boolean;
  readonly hasBash: boolean;
  readonly hasCurl: boolean;
  readonly error: string | null;
}

export interface FerrolinCheck {
  readonly distro: string;
  readonly resolvedPath: string | null;
  readonly version: string | null;
  readonly expectedVersion: string;
  readonly matchesDesktop: boolean | null;
  readonly error: string | null;
}

export interface WslServer {
  readonly id: string;
  readonly distro: string;
}

export type WslServerRuntime =
  | { readonly kind: "stopped" }
  | { readonly kind: "starting" }
  | {
      readonly kind: "ready";
      readonly url: string;
      readonly username: string;
      readonly password: string;
    }
  | { readonly kind: "failed"; readonly message: string };

export type WslJob =
  | { readonly kind: "runtime" | "distros" | "install-wsl"; readonly startedAt: number }
  | {
      readonly kind: "install-distro" | "probe-distro" | "probe-ferrolin" | "install-ferrolin";
      readonly distro: string;
      readonly startedAt: number;
    };

export interface WslServerEvent {
  readonly type: "state";
  readonly state: WslServerState;
}
