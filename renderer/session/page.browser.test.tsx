/*
 * Opens a piece's file in the session page, in a real browser with made answers, and checks that a
 * click on the scan widens it and leaves the panel alone on screen.
 */
import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { docTab } from "../data/tabs";
import { FileComponentProvider } from "../foundation/file-component";
import "../kit/styles/base.css";
import { SessionPage } from "./page";
import { madePiece } from "./testing/made-piece";
import { openDesk } from "./testing/open-desk";

const path = "pieces/2026/11/FACTURE_FOURNISSEUR/facture.png";

/** In a window with room for a page beside its data. */
const Window = (props: ParentProps) => (
  <FileComponentProvider component={() => <img alt="La page" width="100%" height="900" />}>
    <div style={{ display: "flex", width: "1210px", height: "760px" }}>
      <SessionPage />
    </div>
    {props.children}
  </FileComponentProvider>
);

test("a piece shows its page beside its data, and a click on that gives it all the room", async () => {
  // The viewport has to hold the box of 1210 by 760 pixels that Window draws.
  await page.viewport(1280, 800);
  const { state } = await openDesk("ses_1", {
    screens: Window,
    answers: {
      "/database/mcp-call": () => ({ rows: [{ id: "d1" }], presentation: {} }),
      "/database/document/d1": () => madePiece(path),
      "file.read": () => ({ type: "binary", mimeType: "image/png", content: "" }),
    },
  });
  state.openTab(docTab(path, "facture.png"));
  const scan = page.getByRole("img", { name: "La page" });
  await expect.element(scan).toBeVisible();
  // The image fills the width of its container, so its own width tells how much room the page has.
  const width = () => scan.element().clientWidth;
  const before = width();
  await scan.click();
  // Polled, as the layout may follow the click late: from 400 pixels it must grow beyond 600.
  await expect.poll(width).toBeGreaterThan(1.5 * before);
  expect(state.panes.isPanelAlone()).toBe(true);
});
