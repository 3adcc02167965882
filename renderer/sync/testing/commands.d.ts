import "vitest/browser";

declare module "vitest/browser" {
  interface BrowserCommands {
    startAgentServer(origin: string): Promise<{ url: string; password: string; directory: string }>;
    answerPrompts(answers: unknown[]): Promise<void>;
    restartAgentServer(pause: number): Promise<void>;
    stopAgentServer(): Promise<void>;
  }
}
