import type { Config } from "../client/records";
import type { Operation } from "../operation";

export type ProviderOperation =
  | "provider.list"
  | "provider.auth"
  | "provider.oauth.authorize"
  | "provider.oauth.callback"
  | "auth.set"
  | "auth.remove";

export interface ProvidersOptions {
  /** The effective configuration, read anew at each use. */
  config(): Config;
  /** Takes the provider out of the stored `disabled_providers`. */
  enable(providerID: string): void;
  /** The credentials file, `auth.json`; made on first use. */
  readonly credentials: string;
  readonly env: Record<string, string | undefined>;
}

export interface Providers {
  /** By the names under which the client library calls them. */
  readonly operations: Record<ProviderOperation, Operation>;
  /** Environment for child processes: without provider keys and the server's password. */
  childEnvironment(): Record<string, string>;
}

export function createProviders(_options: ProvidersOptions): Providers {
  throw new Error("The providers are being built");
}
