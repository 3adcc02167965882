import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { PlatformProvider } from "../../foundation/platform/context";
import type { Platform } from "../../foundation/platform/platform";
import { show } from "../testing";
import { Link } from "./link";

test("a link opens outside the application, and the page stays", async () => {
  const openLink = vi.fn();
  show(() => (
    <PlatformProvider value={{ openLink } as unknown as Platform}>
      <Link href="https://exemple.fr/cles">Créer une clé</Link>
    </PlatformProvider>
  ));
  await userEvent.click(page.getByRole("link", { name: "Créer une clé" }));
  // Comparing the whole call list also rules out a second opening.
  expect(openLink.mock.calls).toEqual([["https://exemple.fr/cles"]]);
});
