/*
 * Checks the way into a panel and back in a real browser. The first test enters a panel and
 * scrolls by key what lies within it. The second notes an opener with `followIntoPanel`, replaces
 * its panel, and asks where `returnIntoPanel` leads.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { show } from "../kit/testing";
import { enterPanel, followIntoPanel, returnIntoPanel } from "./panel-focus";

test("whoever was led into a panel scrolls what it shows, wherever that lies in it", async () => {
  const host = show(() => (
    <section style={{ height: "200px", overflow: "auto" }}>
      <h2>Balance</h2>
      <div style={{ height: "100px", "overflow-y": "auto" }}>
        <button type="button">Compte</button>
        <p style={{ height: "2000px" }}>512</p>
      </div>
    </section>
  ));
  const panel = host.querySelector("section") as HTMLElement;
  enterPanel(panel);
  expect(document.activeElement).toBe(panel);
  // The focus is on the section, but the 2000px of text overflow the div inside it, so the key has
  // to be led inwards to scroll them.
  await userEvent.keyboard("{PageDown}");
  await expect.poll(() => host.querySelector("div")?.scrollTop).toBeGreaterThan(50);
});

test("whoever comes back goes on with what follows the work that is done", async () => {
  const plan = (...rows: readonly string[]) => {
    const host = show(() => (
      <div id="review-panel">
        <div id="plan" data-slot="tabs-content">
          {rows.map((row) => (
            <button type="button">{row}</button>
          ))}
        </div>
      </div>
    ));
    return [...host.querySelectorAll("button")];
  };
  const explain = ["Expliquer les mouvements", "Loyer", "Demander à l'agent"];
  const approve = ["Valider les écritures", "Demander à l'agent", "Valider 55 écritures"];
  const before = plan("Tout", ...explain, ...approve);
  // This is "Loyer". Of what follows it, "Demander à l'agent" occurs twice and is passed over, so
  // "Valider les écritures" is the first name that is unique both before and after.
  before[2]?.focus();
  followIntoPanel();
  // The opener has to be out of the page, else it would get the focus back itself. Its removal
  // also leaves the focus on the body, without which `returnIntoPanel` does nothing.
  for (const button of before) button.remove();
  document.querySelector("#review-panel")?.remove();
  // The new panel has the same id, "plan", by which the opener is found again.
  const [, next] = plan("Tout", ...approve);
  await returnIntoPanel();
  expect(document.activeElement).toBe(next);
});
