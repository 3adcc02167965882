import { inject, vi } from "vitest";

declare module "vitest" {
  interface ProvidedContext {
    /** How long tests wait for what may take many times longer on a busy machine, in milliseconds. */
    wait: number;
  }
}

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = inject("wait")) => waitFor(callback, options);
vi.waitUntil = (callback, options = inject("wait")) => waitUntil(callback, options);
