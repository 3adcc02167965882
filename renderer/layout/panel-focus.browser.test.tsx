import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { show } from "../kit/testing";
import { enterPanel } from "./panel-focus";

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
  await userEvent.keyboard("{PageDown}");
  await expect.poll(() => host.querySelector("div")?.scrollTop).toBeGreaterThan(50);
});
