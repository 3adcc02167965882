/*
 * Mounts the renderer of views for a test, inside the providers it needs and over a backend that
 * answers from the test's own input. One variable plays the file: reading returns it, view_write
 * and the returned write change it. Queries go to the given rows function and are noted in asked,
 * in the order they came. The returned handle lets a test announce changed data, write the file
 * from outside, open the view anew and close everything.
 */
import { createSignal, type ParentProps, Show } from "solid-js";
import { vi } from "vitest";
import { DatabaseProvider, useDatabase } from "../../../data/context";
import type { WorkContext } from "../../../data/work-context/work-context";
import { base64Encode } from "../../../foundation/base64";
import { UiI18nBridge } from "../../../foundation/language/context";
import { type Fields, recordOf } from "../../../foundation/values";
import { announce } from "../../../foundation/window-events";
import { DialogProvider } from "../../../kit/dialog/stack";
import { FileProvider } from "../../../state/files/context";
import { LayoutProvider } from "../../../state/layout/context";
import { openState } from "../../../state/testing/open-state";
import { SDKProvider } from "../../../sync/bundles/contexts";
import { MdxRenderer } from "../renderer";
import "../../../kit/styles/base.css";

/**
 * Used for the route, the SDK provider and the watcher event alike, so that all three speak of the
 * same folder.
 */
const directory = "/books/552100554";

/**
 * Rows are an answer; a text is the error that the query fails with.
 */
type Told = readonly Fields[] | string;

interface ViewInput {
  readonly context?: WorkContext;
  /** The period that the view itself names. */
  readonly period?: string;
  /** What whoever opened it wants to see. */
  readonly filters?: Fields;
  /** Rows that a statement of the view gets, or why it gets none. */
  readonly rows?: (sql: string) => Told | Promise<Told>;
  /** Whether the company has the files that ship by now. */
  readonly isFurnished?: () => boolean;
  /** Answers of the other tools. */
  readonly tools?: Readonly<Record<string, (args: Fields) => object>>;
  /** What an earlier window has stored. */
  readonly items?: Record<string, string>;
}

/** A view of this text, over books that answer as told. */
export async function openView(
  text: string,
  {
    context,
    period,
    filters,
    rows,
    isFurnished = () => true,
    tools = {},
    items = {},
  }: ViewInput = {},
) {
  const host = document.createElement("div");
  host.style.height = "800px";
  document.body.append(host);
  // The file as it is on disk at this moment, not the text one is typing.
  let stored = text;
  const asked: string[] = [];
  // Screens share what was asked before.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "552100554" });
  const openTab = vi.fn();
  // Starts at 1 because Show draws nothing for 0. Being keyed, it builds the renderer anew for
  // each new count.
  const [opened, setOpened] = createSignal(1);
  const Folder = (props: ParentProps) => (
    <SDKProvider directory={directory}>{props.children}</SDKProvider>
  );
  // Has to be the last provider: it calls useDatabase, which needs DatabaseProvider around it. The
  // work context is set before the renderer is created, so its first drawing already sees it.
  const Screen = (props: ParentProps) => {
    const database = useDatabase();
    if (context) database.setCurrentWorkContext(context);
    return (
      <>
        <Show when={opened()} keyed>
          <MdxRenderer
            path="views/essai.mdx"
            viewKey="v"
            period={period}
            initialFilters={filters}
            openTab={openTab}
          />
        </Show>
        {props.children}
      </>
    );
  };
  const { emit, close } = await openState({
    host,
    items,
    path: `/${base64Encode(directory)}/session/ses_1`,
    platform: {
      dbReady: () => true,
      isFurnished,
      getLastSessionSiren: async () => "552100554",
    },
    providers: [
      UiI18nBridge,
      LayoutProvider,
      DialogProvider,
      Folder,
      FileProvider,
      DatabaseProvider,
      Screen,
    ],
    use: () => undefined,
    answers: {
      "file.read": () => ({ type: "text", content: stored }),
      "/database/mcp-call": async ({ tool, args }) => {
        const given = recordOf(args);
        // Stored before the test's own answer for view_write is asked for, and then handled like
        // the other tools.
        if (tool === "view_write") stored = String(given.content);
        // A tool that the test does not name succeeds with a bare OK.
        if (tool !== "query") return tools[String(tool)]?.(given) ?? { status: "OK" };
        const sql = String(given.sql);
        asked.push(sql);
        const found = await rows?.(sql);
        if (typeof found === "string") return { status: "ERROR", error: found };
        // The first row alone decides the columns: { name: "A", total: 3 } gives name as "text"
        // and total as "amount". A key that only later rows have is not listed, and null in the
        // first row counts as text. No rows give no columns.
        const [first = {}] = found ?? [];
        const kinds = Object.entries(first).map(([name, value]) => [
          name,
          typeof value === "number" ? "amount" : "text",
        ]);
        const column_kinds = Object.fromEntries(kinds);
        return { status: "OK", columns: Object.keys(first), column_kinds, rows: found ?? [] };
      },
    },
  });
  return {
    asked,
    openTab,
    host,
    items,
    close,
    change: () => announce("tolvo-db-changed", {}),
    /** Closes its tab and opens another. */
    reopen: () => setOpened((count) => count + 1),
    /** As another program does. */
    write(next: string) {
      // Set before the event goes out, so that whoever reads the file because of it gets the new
      // text.
      stored = next;
      const properties = { file: "views/essai.mdx", event: "change" } as const;
      emit({ directory, payload: { type: "file.watcher.updated", properties } });
    },
  };
}
