/*
 * Types the commands with which tests in the browser control an agent server that runs outside the
 * page.
 */
import "vitest/browser";

/**
 * Adds to the library's own interface; the import above keeps this from replacing the module.
 */
declare module "vitest/browser" {
  interface BrowserCommands {
    startAgentServer(origin: string): Promise<{ url: string; password: string; directory: string }>;
    answerPrompts(answers: unknown[]): Promise<void>;
    killAgentServer(): Promise<void>;
    reviveAgentServer(): Promise<void>;
    stopAgentServer(): Promise<void>;
  }
}
