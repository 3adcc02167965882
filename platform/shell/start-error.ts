/** Why the application cannot start, in one sentence for the user. */
export class StartError extends Error {}
