/** Whether the field holds words for the agent or a command for the shell. */
export type ComposerMode = "normal" | "shell";
