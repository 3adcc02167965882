import { afterAll, beforeAll, beforeEach, vi } from "vitest";
import { cdp } from "vitest/browser";
import { toaster } from "../../renderer/kit/toast/toast";

// Test files share one page: what the last one was still told, or had replaced, is nothing to the next.
beforeEach(() => toaster.clear());
afterAll(() => void vi.restoreAllMocks());

// There is no graphics card: blurred grounds would take most of the time.
beforeAll(() =>
  cdp().send("Emulation.setEmulatedMedia", {
    features: [{ name: "prefers-reduced-transparency", value: "reduce" }],
  }),
);
