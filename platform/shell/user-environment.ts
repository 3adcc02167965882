const folders = ["XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"] as const;
let own: NodeJS.ProcessEnv = {};

/** To be called first: the application may move its own folders, and says so in its environment. */
export function noteUserFolders(): void {
  own = Object.fromEntries(folders.map((name) => [name, process.env[name]]));
}

/** For programs of the user's desktop, which keep to his folders, and for this one's next start. */
export const userEnvironment = (): NodeJS.ProcessEnv => ({ ...process.env, ...own });
