/*
 * Opens the services, puts the HTTP listener in front of them and returns a handle that ends both.
 * Options win over environment variables. While it runs, uncaught errors of the whole process are
 * logged instead of ending it; the handlers go once everything is closed.
 */
import type { Environment } from "./environment";
import { listenHttp } from "./http/listener";
import { createHandler } from "./routes";
import { openServices } from "./services";

export interface ListenOptions {
  port: number;
  hostname: string;
  username?: string;
  password?: string;
  /** Origins of the pages that may call. */
  cors?: readonly string[];
}

export interface Listener {
  readonly port: number;
  /** Ends within five seconds; each call gives the same result. */
  stop(): Promise<void>;
}

export async function listen(
  { port, hostname, cors = [], ...options }: ListenOptions,
  env: Environment = process.env,
): Promise<Listener> {
  const username = options.username ?? (env.FERROLIN_SERVER_USERNAME || "ferrolin");
  const password = options.password ?? env.FERROLIN_SERVER_PASSWORD;
  const rules = { hostname, username, cors, ...(password && { password }) };

  const services = openServices(env);
  const { log } = services;
  const http = await listenHttp({ port, ...rules }, createHandler(services), log).catch(
    async (error: unknown) => {
      // The services are open by now, so a port that can't be taken must not leave them behind.
      await services.close();
      throw error;
    },
  );

  // One failed request or turn must not end all the others.
  const survive = (error: unknown) => log.failure("uncaught", error);
  process.on("uncaughtException", survive);
  process.on("unhandledRejection", survive);
  log.info("listening", { port: http.port });

  async function end(): Promise<void> {
    // The listener starts closing first but is awaited last, so the services end while it closes.
    const closed = http.close();
    await services.close();
    await closed;
    process.off("uncaughtException", survive);
    process.off("unhandledRejection", survive);
  }
  let ending: Promise<void> | undefined;
  return {
    port: http.port,
    stop() {
      // Kept, so that a second call joins the first.
      ending ??= end();
      return ending;
    },
  };
}
