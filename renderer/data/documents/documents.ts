import { ReactiveMap } from "@solid-primitives/map";
import { replaceEqualDeep } from "@tanstack/solid-query";
import { untrack } from "solid-js";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { createAudience } from "../../foundation/audience";
import { errorText, isRecord } from "../../foundation/values";
import { newestFirst } from "../answers-in-order";
import type { Books } from "../books";
import { normalizeDocumentDetailPayload } from "./payload";
import { DocumentRequestError, readDocument } from "./request";

/** A failure holds back all but forced loads for so long. */
const BACK_OFF = 15_000;

interface LoadState {
  readonly loading: boolean;
  readonly error?: string;
  /** HTTP status, when the server answered. */
  readonly errorStatus?: number;
  readonly errorAt?: number;
}

type NoDetail = { readonly [Field in keyof DocumentDetail]?: undefined };

/** A piece as screens know it: its detail once loaded, and how the last load went. */
type DocumentState = (DocumentDetail | NoDetail) & LoadState;

function detailOf(state: DocumentState | undefined): DocumentDetail | undefined {
  if (!state?.document) return undefined;
  const { loading, error, errorStatus, errorAt, ...detail } = state;
  return detail as DocumentDetail;
}

/** Whether nothing is gained by asking now. */
function rests(state: DocumentState | undefined): boolean {
  if (!state) return false;
  const { document, loading, error, errorStatus, errorAt } = state;
  if (document && !loading && error === undefined) return true;
  return errorStatus === 404 || (errorAt !== undefined && Date.now() - errorAt < BACK_OFF);
}

/** The details of pieces, each asked for once until the books change. */
export function createDocuments({ road, company, queries }: Books) {
  const documents = new ReactiveMap<string, DocumentState>();
  const underWay = new Map<string, Promise<void>>();
  /** Pieces that no screen showed when the books changed. */
  const outdated = new Set<string>();
  const audience = createAudience();
  const request = newestFirst(company);
  const stateOf = (docId: string) => untrack(() => documents.get(docId));

  /** Parts that stay the same keep their identity, so that screens draw only what changed. */
  function show(docId: string, detail: DocumentDetail | undefined, state: LoadState) {
    documents.set(docId, { ...detail, ...state } as DocumentState);
  }

  async function read(docId: string): Promise<void> {
    const query = ["document", docId];
    const isWanted = request(docId);
    outdated.delete(docId);
    const known = detailOf(stateOf(docId));
    queries.started(query, known !== undefined);
    show(docId, known, { loading: true });
    try {
      const detail = normalizeDocumentDetailPayload(await readDocument(road, docId));
      if (!isWanted()) return;
      show(docId, replaceEqualDeep(known, detail), { loading: false });
      queries.succeeded(query);
    } catch (error) {
      if (!isWanted()) return;
      const errorStatus = error instanceof DocumentRequestError ? error.status : undefined;
      // What is known of a deleted piece would read as if it were still in the books.
      show(docId, errorStatus === 404 ? undefined : detailOf(stateOf(docId)), {
        loading: false,
        error: errorText(error),
        ...(errorStatus && { errorStatus }),
        errorAt: Date.now(),
      });
      queries.failed(query, errorText(error));
    }
  }

  async function loadDocument(
    docId: string,
    { force = false }: { readonly force?: boolean } = {},
  ): Promise<void> {
    queries.registerQuery(["document", docId], async () => {
      if (audience.hasLeft(docId)) outdated.add(docId);
      else await loadDocument(docId, { force: true });
    });
    const running = underWay.get(docId);
    if (!force && running) return running;
    if (!force && !outdated.has(docId) && rests(stateOf(docId))) return;
    const load: Promise<void> = read(docId).then(() => {
      const newest = underWay.get(docId);
      // Whose answer came too late to count waits for the one that does.
      if (newest !== load) return newest;
      underWay.delete(docId);
    });
    underWay.set(docId, load);
    return load;
  }

  return {
    documentDetail(docId: string) {
      audience.join(docId);
      return documents.get(docId);
    },
    loadDocument,
    /** Shows a detail that came another way, until the load brings its own. */
    primeDocument(docId: string, payload: unknown): void {
      const document = isRecord(payload) ? payload.document : undefined;
      if (!isRecord(document) || String(document.id) !== docId) return;
      const state = stateOf(docId);
      if (state?.document && state.error === undefined) return;
      try {
        const detail = normalizeDocumentDetailPayload(payload);
        show(docId, detail, { loading: state?.loading ?? false });
      } catch {
        // The load tells what is wrong with it.
      }
    },
    dropDocument: (docId: string) => void documents.delete(docId),
    reset() {
      documents.clear();
      underWay.clear();
    },
  };
}
