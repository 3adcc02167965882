/*
 * Drives the progress notice through window events: a start without a total, then a count, then
 * the end.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { announce } from "../../foundation/window-events";
import { show } from "../../kit/testing";
import { Toast } from "../../kit/toast/toast";
import { tellLongChanges } from "./long-changes";

test("whoever waits for a long change sees how far it has got, until it has ended", async () => {
  show(() => {
    tellLongChanges();
    return <Toast.Region />;
  });
  const notice = page.getByRole("status");
  announce("tolvo-db-progress", { tool: "set_database", done: 0, of: 0 });
  await expect.element(notice).toHaveTextContent(/Vos comptes sont mis à jour.*Une seule fois/);
  announce("tolvo-db-progress", { tool: "set_database", done: 320, of: 1200 });
  // French formatting puts a no-break space between thousands, which \s matches and a typed space
  // would not.
  await expect.element(notice).toHaveTextContent(/320 pièces revues sur 1\s200/);
  // Without a done count, the event says that the change has ended.
  announce("tolvo-db-progress", { tool: "set_database" });
  await expect.element(notice).not.toBeInTheDocument();
});
