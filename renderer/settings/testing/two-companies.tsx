import { onTestFinished } from "vitest";
import { page, userEvent } from "vitest/browser";
import { base64Encode } from "../../foundation/base64";
import { pause } from "../../foundation/pause";
import type { Fields } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { Toast, toaster } from "../../kit/toast/toast";
import DialogSettings from "../dialog/dialog-settings";
import { openSettings } from "./open-settings";

export const bakery = "552100554";
export const garage = "443061841";

interface Tools<Books> {
  readonly newBooks: () => Books;
  /** What a tool answers besides its status, and what it changes. */
  readonly answer: (books: Books, tool: string, args: Fields) => Fields;
  readonly isNew?: boolean;
  readonly day?: string;
  readonly section?: string;
  /** What an earlier window has stored. */
  readonly items?: Record<string, string>;
}

/** What a page remembers of a company is kept by its folder. */
let tests = 0;

const reads = /^(query|work_contexts)|LIST_|FIELD_SCHEMA/;

/** The settings of one company, open at a tab. The tools are slow, and at times out of order. */
export async function openCompanyTab<Books>(
  tab: string,
  { newBooks, answer, isNew, day, section, items = {} }: Tools<Books>,
) {
  const books: Record<string, Books> = { [bakery]: newBooks(), [garage]: newBooks() };
  let current = bakery;
  let refusing: string | undefined;

  async function call({ tool, args }: Fields, headers: Headers) {
    const siren = (headers.get("x-ferrolin-directory") ?? "").slice(-9);
    const of = books[siren];
    if (!of) throw new Error("No such company.");
    const given = args as Fields;
    await pause(Math.random() * 100);
    const isRefused = siren === refusing && !reads.test(`${tool} ${given.action}`);
    if (isRefused) refusing = undefined;
    const result = isRefused
      ? { status: "ERROR", message: "Base arrêtée" }
      : structuredClone(answer(of, String(tool), given));
    await pause(Math.random() * 100);
    return { status: "OK", ...result };
  }

  // What a test before this one has read is of other books.
  announce("tolvo-db-changed", {});
  // Toasts stand beside the dialog, not over it.
  await page.viewport(1920, 1080);
  const host = document.body.appendChild(document.createElement("div"));
  const folder = `/books-${++tests}`;
  const routeOf = (siren: string) => `/${base64Encode(`${folder}/${siren}`)}/session`;
  const settings = () => (
    <>
      <Toast.Region />
      <DialogSettings defaultTab={tab} isNew={isNew} day={day} section={section} />
    </>
  );
  const window = await openSettings(settings, {
    host,
    path: routeOf(bakery),
    items,
    answers: { "/database/mcp-call": call },
    platform: {
      listCompanies: async () =>
        [bakery, garage].map((siren) => ({
          siren,
          name: null,
          created_at: "",
          pieces_folder: null,
        })),
      setCompanyName: async () => {},
      getBackupsFolder: async () => "/backups",
      getAutoBackupSettings: async () => ({
        enabled: false,
        frequency: "weekly",
        lastBackup: null,
      }),
    },
  });
  onTestFinished(() => {
    toaster.clear();
    window.close();
    host.remove();
  });
  return {
    books,
    items,
    close: window.close,
    /** The next change of this company; those of the one before may still be on their way. */
    refuseNext() {
      refusing = current;
    },
    /** Closes the settings without leaving the field first, and opens them in another company. */
    async goOnIn(siren: string) {
      const beside = document.querySelector("[data-component=dialog-overlay]") as Element;
      await userEvent.click(beside, { position: { x: 5, y: 5 } });
      current = siren;
      window.go(routeOf(siren));
      await window.state.dialog.show(settings);
    },
  };
}
