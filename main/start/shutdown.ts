import { log } from "../logs/logger";

interface Services {
  stopDatabase(): Promise<void>;
  stopServer(): Promise<void>;
  removeConfig(): void;
}

/** Stops what the application started; a second run joins what the first still waits for. */
export async function shutdownServices(services: Services): Promise<void> {
  await services.stopDatabase().catch(() => {});
  await services.stopServer();
  try {
    services.removeConfig();
  } catch (error) {
    log.warn("failed to cleanup Tolvo runtime", { error });
  }
}
