/*
 * Works out where the program's data, configuration and state go: under the XDG variables if they
 * are set, otherwise under the usual folders in the user's home.
 */
import { homedir } from "node:os";
import { join } from "node:path";

export type Environment = Readonly<Record<string, string | undefined>>;

export interface Homes {
  readonly home: string;
  readonly data: string;
  readonly config: string;
  readonly state: string;
}

/** Where the server keeps its files; the same places on every system. */
export function homes(env: Environment): Homes {
  const home = homedir();
  // An empty variable counts as unset; XDG_DATA_HOME=/srv gives /srv/ferrolin.
  const place = (variable: string, usual: string) =>
    join(env[variable] || join(home, usual), "ferrolin");
  return {
    home,
    data: place("XDG_DATA_HOME", ".local/share"),
    config: place("XDG_CONFIG_HOME", ".config"),
    state: place("XDG_STATE_HOME", ".local/state"),
  };
}
