import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Link } from "../../kit/link/link";
import { show } from "../../kit/testing";
import { openExternalLinks } from "./page-hooks";

test("a link opens outside the application, and the page stays", async () => {
  const openLink = vi.fn();
  const stop = openExternalLinks(openLink);
  show(() => <Link href="https://exemple.fr/cles">Créer une clé</Link>);
  await userEvent.click(page.getByRole("link", { name: "Créer une clé" }));
  expect(openLink.mock.calls).toEqual([["https://exemple.fr/cles"]]);
  stop();
});
