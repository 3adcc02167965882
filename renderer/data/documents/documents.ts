import { untrack } from "solid-js";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { createAudience } from "../../foundation/audience";
import { errorText } from "../../foundation/values";
import type { Books } from "../books";
import { normalizeDocumentDetailPayload } from "./payload";
import { DocumentRequestError, readDocument } from "./request";

/** A failure holds back all but forced loads for so long. */
const BACK_OFF = 15_000;

interface LoadState {
  readonly loading: boolean;
  readonly error?: string;
  /** HTTP status, when the server answered. */
  readonly errorStatus?: number | undefined;
}

type NoDetail = { readonly [Field in keyof DocumentDetail]?: undefined };
const nothing: NoDetail = {};

/** A piece as screens know it: its detail once loaded, and how the last load went. */
type DocumentState = (DocumentDetail | NoDetail) & LoadState;

const statusOf = (reason: unknown) =>
  reason instanceof DocumentRequestError ? reason.status : undefined;

/** The details of pieces, each asked for once until the books change. */
export function createDocuments({ road, queries }: Pick<Books, "road" | "queries">) {
  const audience = createAudience();
  const pieceOf = queries.createKind(
    "document",
    async (docId) => normalizeDocumentDetailPayload(await readDocument(road, docId)),
    { isShown: (docId) => !audience.hasLeft(docId) },
  );

  /** Whether nothing is gained by asking now. */
  function rests(docId: string): boolean {
    const piece = pieceOf(docId);
    const { isReading, failure } = untrack(piece.status);
    if (isReading || !piece.isCurrent()) return false;
    return !failure || statusOf(failure.reason) === 404 || Date.now() - failure.at < BACK_OFF;
  }

  return {
    pieceOf,
    documentDetail(docId: string): DocumentState | undefined {
      audience.join(docId);
      const piece = pieceOf(docId);
      const { isReading: loading, failure } = piece.status();
      const errorStatus = statusOf(failure?.reason);
      // What is known of a deleted piece would read as if it were still in the books.
      const detail = (errorStatus === 404 ? undefined : piece.value()) ?? nothing;
      if (failure && !loading)
        return { ...detail, loading, error: errorText(failure.reason), errorStatus };
      return loading || detail.document ? { ...detail, loading } : undefined;
    },
    async loadDocument(
      docId: string,
      { force = false }: { readonly force?: boolean } = {},
    ): Promise<void> {
      if (force) await pieceOf(docId).read();
      else if (!rests(docId)) await queries.renew(pieceOf(docId));
    },
  };
}
