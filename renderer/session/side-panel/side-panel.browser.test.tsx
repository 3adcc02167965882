/*
 * Tests the side panel in a browser, on a desk with prepared answers and mostly with a viewer that
 * just takes up height. The cases follow tabs through their life: scroll position, focus,
 * overflow, the choice of a screen, renaming and deletion. Some answers read a variable of their
 * test at the time of the request. Such a test changes the variable, announces "tolvo-db-changed"
 * and waits for the screen to follow.
 */
import type { ParentProps } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { docTab } from "../../data/tabs";
import { FileComponentProvider } from "../../foundation/file-component";
import { announce } from "../../foundation/window-events";
import "../../kit/styles/base.css";
import { madePiece } from "../testing/made-piece";
import { addressOf, openDesk } from "../testing/open-desk";
import { SessionSidePanel } from "./side-panel";

const tab = "file://notes.md";

/** Books that know none of the files. */
const noPiece = { "/database/mcp-call": () => ({ rows: [], presentation: {} }) };

/** The panel with a viewer that draws nothing but height. */
const Panel = (props: ParentProps) => (
  <FileComponentProvider component={() => <div style={{ height: "2000px" }} />}>
    <div style={{ display: "flex", width: "760px", height: "300px" }}>
      <SessionSidePanel />
    </div>
    {props.children}
  </FileComponentProvider>
);

test("a text file comes back to where it was left in its session", async () => {
  await page.viewport(1000, 600);
  const { state, go } = await openDesk("ses_1", { screens: Panel, files: { "notes.md": "1" } });
  const { shown, openTab } = state;
  const pane = () => document.querySelector("#review-panel .scroll-view__viewport");
  openTab(tab);
  await vi.waitFor(() => expect(pane()?.scrollHeight).toBe(2000));
  // The wait before this makes sure that the 2000px are laid out; a shorter pane would clamp the
  // jump to less than 700.
  pane()?.scrollTo(0, 700);
  await vi.waitFor(() => expect(shown.view().scroll(tab)?.y).toBe(700));

  go(addressOf("ses_child"));
  // The old pane has to be gone, or its own scrollTop could satisfy the last check without
  // anything being restored.
  await vi.waitFor(() => expect(pane()).toBeNull());
  go(addressOf("ses_1"));
  await vi.waitFor(() => expect(pane()?.scrollTop).toBe(700));
});

test("who closes a tab goes on where it was opened from", async () => {
  await page.viewport(1000, 600);
  const { state } = await openDesk("ses_1", { screens: Panel, files: { "notes.md": "1" } });
  const opener = page.getByRole("tab", { name: "À faire" });
  await expect.element(opener).toBeVisible();
  (opener.element() as HTMLElement).focus();
  // Opens the tab during the key press, while the focus is still on the opener. With once, later
  // presses open nothing.
  addEventListener("keydown", () => state.openTab(tab), { once: true });
  await userEvent.keyboard("{Enter}");
  // The focus must have reached the panel first. Otherwise the opener might never have lost it,
  // and the last check would prove nothing.
  await vi.waitFor(() => expect(document.activeElement?.role).toBe("tabpanel"));
  // Closing takes the tab out of closable() in OpenPanel, whose effect then calls returnIntoPanel.
  state.shown.tabs().close(tab);
  await expect.element(opener).toHaveFocus();
});

test("a tab of a kind that this version doesn't know is passed over", async () => {
  const { state } = await openDesk("ses_1", { screens: Panel, files: { "notes.md": "1" } });
  state.openTab(tab);
  // Opened last, so it would be the selected one if createPanelTabs didn't filter out the kinds it
  // doesn't know.
  state.openTab("newer://1");
  await vi.waitFor(() =>
    expect(document.querySelector("#review-panel .scroll-view__viewport")).not.toBeNull(),
  );
  await expect.element(page.getByRole("tab", { selected: true })).toHaveTextContent("notes.md");
});

test("the Tab key gets past tabs that don't all fit", async () => {
  await page.viewport(1000, 600);
  const { state } = await openDesk("ses_1", { screens: Panel, answers: noPiece });
  // keys() also yields the places of an empty array, so this opens eight tabs, numbered 0 to 7.
  for (const place of Array(8).keys()) state.openTab(`file://note-de-frais-${place}.txt`);
  const strip = () => document.querySelector('[data-slot="session-tabs"]');
  // The strip has to overflow, since a browser can make a scrolling box a stop of its own for the
  // Tab key. The infinite fallback keeps the check failing while there is no strip.
  await vi.waitFor(() =>
    expect(strip()?.scrollWidth).toBeGreaterThan(strip()?.clientWidth ?? Number.POSITIVE_INFINITY),
  );
  state.shown.tabs().setActive("review");
  const review = document.querySelector<HTMLElement>('[role="tab"][data-key="review"]');
  await vi.waitFor(() => expect(review?.ariaSelected).toBe("true"));
  review?.focus();
  // One press has to go from the selected tab straight to the actions, past the strip and its
  // other tabs.
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.id).toBe("session-tabs-actions");
});

test("a scan of several pages, which comes as a PDF, shows them all", async () => {
  // A bare PDF header is enough, as the test waits for the viewer and not for drawn pages. The
  // MIME type says PDF although the name ends in .tif.
  const content = btoa("%PDF-1.4");
  const { state } = await openDesk("ses_1", {
    screens: Panel,
    answers: {
      ...noPiece,
      "file.read": () => ({ type: "binary", mimeType: "application/pdf", content }),
    },
  });
  state.openTab("file://fax.tif");
  await vi.waitFor(() =>
    expect(document.querySelector('[data-component="pdf-viewer"]')).not.toBeNull(),
  );
});

test("a file opened before the books knew it, or while they were closed, becomes its piece", async () => {
  await page.viewport(1000, 600);
  const path = "pieces/2026/01/AUTRE/releve.csv";
  // Read by the answer at each request, so that the same path is unknown at first and belongs to
  // d1 later.
  let isKnown = false;
  const { state } = await openDesk("ses_1", {
    screens: Panel,
    answers: {
      "/database/mcp-call": ({ args }) => {
        const { name } = args as { name?: string };
        // Other requests get no rows even when the piece is known; just the lookup by path finds
        // it.
        const rows = name === "document-by-path" && isKnown ? [{ id: "d1" }] : [];
        return { rows, presentation: {} };
      },
      "/database/document/d1": () => madePiece(path),
      "file.read": () => ({ type: "text", mimeType: "text/csv", content: "Date;Montant\n1;12,50" }),
    },
  });
  state.openTab(docTab(path, "releve.csv"));
  await expect.element(page.getByText("12,50")).toBeVisible();
  const actions = page.getByRole("button", { name: "Actions du document" });
  // The absence of the button shows that the CSV still stands there as a plain file, so its later
  // appearance marks the change to a piece.
  await expect.element(actions).not.toBeInTheDocument();
  // Has to come before the event, because KnownFile starts its new lookup as soon as it hears of
  // the change.
  isKnown = true;
  announce("tolvo-db-changed", {});
  await expect.element(actions).toBeVisible();
});

test("a piece that is asked for opens in the tab that was left on it, without another one first", async () => {
  const path = "pieces/2026/01/AUTRE/releve.csv";
  const { state } = await openDesk("ses_1", {
    answers: {
      "/database/mcp-call": () => ({ rows: [{ id: "d1" }], presentation: {} }),
      "/database/document/d1": () => madePiece(path),
    },
  });
  const { shown, openTab, openPiece } = state;
  const left = docTab(path, "releve.csv");
  openTab(left);
  openTab(tab);
  await openPiece("d1");
  // The active tab comes first, then the open ones in order. left is thus listed twice, and a
  // further entry would mean that the piece had opened a tab of its own.
  expect([shown.tabs().active(), ...shown.tabs().all()]).toEqual([left, left, tab]);
});

test("a piece that is filed elsewhere stays open under its new path; a deleted one is gone", async () => {
  await page.viewport(1000, 600);
  let place: string | undefined = "pieces/2026/01/AUTRE/releve.csv";
  // The promise's executor runs at once and puts its resolve function here; calling answer() later
  // lets the held lookup go on.
  let answer = () => {};
  const isFiled = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const { state } = await openDesk("ses_1", {
    screens: Panel,
    answers: {
      async "/database/mcp-call"({ args }) {
        const { name, params, sql } = args as {
          readonly name?: string;
          readonly params?: { readonly path?: string };
          readonly sql?: string;
        };
        // Its deletion, once it is missing.
        if (sql?.includes("op = 'delete'")) return { rows: [{ id: "act_1", day: "2026-03-02" }] };
        // With place undefined the lookup finds nothing, which is how the books answer for the
        // deleted piece.
        const rows = name === "document-by-path" && place ? [{ id: "d1" }] : [];
        // The books know a piece by its former path, too, but look longer for it.
        if (rows.length > 0 && params?.path !== place) await isFiled;
        return { rows, presentation: {} };
      },
      "/database/document/d1": () =>
        place ? madePiece(place) : new Response("Document introuvable", { status: 404 }),
      "file.read": () => ({ type: "text", content: "Date;Montant\n01/02/2026;12,50" }),
    },
  });
  const { shown, openTab } = state;
  openTab(docTab(place, "releve.csv"));
  await expect.element(page.getByText("12,50")).toBeVisible();
  // Kept for the check further down: if the rename built the screen anew, this element would have
  // left the document.
  const cell = page.getByText("12,50").element();

  place = "pieces/2026/02/RELEVE_BANCAIRE/releve.csv";
  const filed = docTab(place, "releve.csv");
  announce("tolvo-db-changed", {});
  // Holds before answer() is called, so the rename can't depend on the slow lookup by the former
  // path. The single entry also shows that the tab was neither doubled nor closed.
  await vi.waitFor(() => expect(shown.tabs().all()).toEqual([filed]));
  answer();
  expect(shown.tabs().active()).toBe(filed);
  expect(cell.isConnected).toBe(true);

  // From now on the detail request answers 404, and the query for the deletion gives the day
  // 2026-03-02, expected on screen as 02/03/2026.
  place = undefined;
  announce("tolvo-db-changed", {});
  await expect.element(page.getByText("Pièce supprimée le 02/03/2026.")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Rétablir la pièce" })).toBeVisible();
  // A deletion made elsewhere leaves the tab open under its last path, with the button to restore
  // the piece in it.
  expect(shown.tabs().all()).toEqual([filed]);
});
