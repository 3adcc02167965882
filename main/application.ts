import type { ReleaseChannel } from "../bridge/shell";
import type { Shell } from "../platform/shell/shell";
import type { SettingsStores } from "./settings/stores";

/** What the services of the main process know of the running application. */
export interface Application {
  readonly shell: Shell;
  readonly name: string;
  readonly channel: ReleaseChannel;
  /** The per-user application folder. */
  readonly userData: string;
  readonly stores: SettingsStores;
}
