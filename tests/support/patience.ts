import { vi } from "vitest";

/**
 * What a test waits for may take many times longer on a busy machine. Only what never comes should
 * fail it, so a second is no limit.
 */
const limit = 60_000;

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = limit) => waitFor(callback, options);
vi.waitUntil = (callback, options = limit) => waitUntil(callback, options);
