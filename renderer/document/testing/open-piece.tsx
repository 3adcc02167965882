/*
 * Mounts the real `DocumentView` over invented answers, so that a test can open one piece, work on
 * it and see which changes it sent. The input is merged into a fixed supplier invoice, and the
 * merged piece is built anew for each request. That is what lets `rewrite` swap two variables and
 * announce a change, after which the next reading gets the new values. Calls to the accounting
 * tools all pass through one function, which notes those that name an action and answers from the
 * given table.
 */
import { createSignal, type ParentProps, Show } from "solid-js";
import type { Nature } from "../../../platform/accounting/records/labels";
import type { DocumentStage, SectionState } from "../../../platform/accounting/records/pieces";
import { DatabaseProvider } from "../../data/context";
import { base64Encode } from "../../foundation/base64";
import { FileComponentProvider } from "../../foundation/file-component";
import { UiI18nBridge } from "../../foundation/language/context";
import { type Fields, recordOf } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { DialogProvider } from "../../kit/dialog/stack";
import { openState } from "../../state/testing/open-state";
import { SDKProvider } from "../../sync/bundles/contexts";
import { DocumentView } from "../document-view";
import "../../kit/styles/base.css";

/**
 * Given to the SDK provider and, encoded, to the route, which both have to name the same folder.
 * Its last part is the number that `getLastSessionSiren` answers below.
 */
const directory = "/books/552100554";
/**
 * One object shared by all seven sections. A test that needs a section to differ should pass its
 * own `sections` in `linked` and not change this one in place, which would change the other six
 * too.
 */
const step: SectionState = {
  status: "applicable",
  has_data: true,
  skipped: false,
  skipped_codes: [],
};

/** An invoice on which nothing hangs and nothing is asked. */
const invoice = {
  document: {
    id: "d1",
    nature: "FACTURE_FOURNISSEUR",
    stage: "qualified",
    doc_date: "2026-11-03",
    amount: 120,
    metadata: {},
    blocking_reasons: [],
  },
  source_file: {
    id: "f1",
    filename: "facture.pdf",
    storage_url: "internal://fec/1",
    metadata: {},
    extract_json: { numero_facture: "A1", montants: { ttc: 120 } },
  },
  third_party: null,
  bank_account: null,
  journal_entries: [],
  bank_transactions: [],
  commitments: [],
  fixed_assets: [],
  sold_assets: [],
  reconciliation_groups: [],
  source_attachments: [],
  linked_ods: { parents: [], children: [] },
  sections: {
    annotation: step,
    tiers: step,
    commitment: step,
    qualification: step,
    immobilisation: step,
    reconciliation: step,
    accounting: step,
  },
};

/**
 * Mirrors the shape of `extract_json` above, with `ttc` nested in `montants`. Further `fields` are
 * laid over the top level, so one with the same name replaces the one here.
 */
const schema = {
  properties: {
    numero_facture: { type: "string" },
    date_facture: { type: "string", format: "date" },
    reverse_charge: { type: "boolean" },
    montants: { type: "object", properties: { ttc: { type: "number" } } },
  },
};

interface PieceInput {
  readonly nature?: Nature;
  readonly stage?: DocumentStage;
  /** The company wrote it here itself. */
  readonly isGenerated?: boolean;
  /** What the desktop keeps from one window to the next. */
  readonly items?: Record<string, string>;
  /** What was read from it. */
  readonly data?: Fields;
  /** Further fields of its form. */
  readonly fields?: Fields;
  /**
   * Goes into the piece as `blocking_reasons` just as given; without it nothing is asked.
   */
  readonly blockings?: readonly object[];
  /** How much of it counts as a charge. */
  readonly qualification?: object;
  /** What hangs on it. */
  readonly linked?: object;
  /** Answers of the accounting tools, by name and action. */
  readonly tools?: Readonly<Record<string, (params: Fields) => object>>;
}

/** The screen of one piece, over books that answer as told. */
export async function openPiece({
  items = {},
  nature = "FACTURE_FOURNISSEUR",
  stage = "qualified",
  isGenerated: generated = false,
  data: read = invoice.source_file.extract_json,
  fields = {},
  blockings = [],
  qualification,
  linked = {},
  tools = {},
}: PieceInput = {}) {
  // The host hangs in the page before anything is mounted, because an element outside of it can't
  // take the focus.
  const host = document.createElement("div");
  host.style.height = "800px";
  document.body.append(host);
  // These two stay outside `detail`, which reads them at each call, so that `rewrite` can replace
  // them while the window is open.
  let data = read;
  let hanging = linked;
  // The order of the spreads counts: `hanging` overrides the lists of the invoice, but `document`
  // and `source_file` come after it and win, so `linked` can't replace those two.
  const detail = () => ({
    ...invoice,
    ...hanging,
    document: {
      ...invoice.document,
      nature,
      stage,
      metadata: { qualification },
      blocking_reasons: blockings,
    },
    source_file: { ...invoice.source_file, metadata: { generated }, extract_json: data },
  });
  const Folder = (props: ParentProps) => (
    <SDKProvider directory={directory}>{props.children}</SDKProvider>
  );
  // Set to false, it takes down the view alone while the providers around it live on. So a test
  // can tell what outlives a closed tab from what outlives a closed window.
  const [isOpen, showTab] = createSignal(true);
  const [isWhole, setWhole] = createSignal(false);
  const Screen = (props: ParentProps) => (
    <FileComponentProvider component={() => null}>
      <Show when={isOpen()}>
        <DocumentView
          docId="d1"
          file={{ state: () => undefined, content: () => undefined, pdf: () => "" }}
          onDeleted={() => {}}
          isWhole={isWhole()}
          onWhole={setWhole}
        />
      </Show>
      {props.children}
    </FileComponentProvider>
  );
  // In the order in which the calls came; a test reads it after acting on the screen.
  const changes: { readonly name: string; readonly params: Fields }[] = [];
  const { close } = await openState({
    host,
    items,
    path: `/${base64Encode(directory)}/session/ses_1`,
    platform: { dbReady: () => true, getLastSessionSiren: async () => "552100554" },
    providers: [UiI18nBridge, DialogProvider, Folder, DatabaseProvider, Screen],
    use: () => undefined,
    answers: {
      "/database/document/d1": detail,
      "/database/mcp-call": ({ tool, args }) => {
        const { action, params } = recordOf(args);
        // Tool "a" with action "b" becomes "a b", which is also its key in `tools`. Without an
        // action the name is the tool alone, and the call isn't noted as a change.
        const name = [tool, action].filter(Boolean).join(" ");
        if (action) changes.push({ name, params: recordOf(params) });
        // Answered before the table is asked, so an entry in `tools` can't replace the schema;
        // `fields` is the way to extend it.
        if (tool === "get_annotation_schema")
          return { properties: { ...schema.properties, ...fields } };
        // A tool without an entry gets an empty success, so a test has to name just the answers it
        // cares about.
        return tools[name]?.(recordOf(params)) ?? { status: "OK", rows: [] };
      },
    },
  });
  return {
    /** Ends the window; `showTab` closes and opens the piece's tab in it. */
    close,
    showTab,
    changes,
    /** Somebody else changes what was read from the piece, or what hangs on it. */
    rewrite(next: Fields, linked = hanging) {
      // Both values have to be in place before the announcement, since whoever hears it may read
      // the piece at once. Leaving out `linked` keeps what hangs on it now.
      data = next;
      hanging = linked;
      announce("tolvo-db-changed", {});
    },
  };
}
