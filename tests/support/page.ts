import { vi } from "vitest";

// Modules live on from one test file to the next, and listen to the window that they were loaded in.
vi.unstubAllGlobals();
if (!("window" in globalThis)) {
  const page = { document: new EventTarget(), innerWidth: 1200 };
  Object.assign(globalThis, { window: Object.assign(new EventTarget(), page) });
}
