/*
 * Reads the raw detail of one piece over HTTP, in at most three attempts. A refusal becomes a
 * `DocumentRequestError` with its status and reason; `readDocument` then judges whether the
 * failure may pass and recovers before it asks again. The shape of the answer isn't checked here.
 */
import { waitWhileOpening } from "../../foundation/database/company-database";
import { errorText, readJson, recordOf } from "../../foundation/values";
import { isDbConnectionError, isTransientFetchError, timeoutSignal } from "../calls/failures";
import { areBooksClosed, type BooksRoad, folderHeader, recovery } from "../calls/tool-calls";

const DOCUMENT_LOAD_TIMEOUT_MS = 20_000;
const ATTEMPTS = 3;

/** An answer that is no detail. */
export class DocumentRequestError extends Error {
  constructor(
    readonly status: number,
    readonly reason: string,
  ) {
    super(`HTTP ${status}: ${reason}`);
  }

  /**
   * A 500 passes only if its reason tells of a lost database connection; a 404 goes by the same
   * test.
   */
  get mayPass(): boolean {
    return this.status === 401 || this.status === 503 || isDbConnectionError(this.reason);
  }
}

async function reasonOf(response: Response): Promise<string> {
  // A body that can't be read counts as empty, so the status is still reported.
  const text = await response.text().catch(() => "");
  const { error, message } = recordOf(readJson(text));
  return String(error ?? message ?? text);
}

async function ask(road: BooksRoad, docId: string): Promise<Response> {
  const { signal, clear } = timeoutSignal(DOCUMENT_LOAD_TIMEOUT_MS);
  const address = `${road.sdk.url}/database/document/${encodeURIComponent(docId)}`;
  try {
    return await road.fetch(address, { headers: folderHeader(road), signal });
  } finally {
    clear();
  }
}

/** Reads the detail of a piece; what may pass is tried again. */
export async function readDocument(road: BooksRoad, docId: string): Promise<unknown> {
  await waitWhileOpening(road.platform);
  const recover = recovery(road);
  for (let attempt = 1; ; attempt++) {
    let failure: unknown;
    try {
      const response = await ask(road, docId);
      // The inner `await` keeps a body that fails to parse inside this `try`, to be judged like
      // other failures.
      if (response.ok) return await response.json();
      failure = new DocumentRequestError(response.status, await reasonOf(response));
    } catch (error) {
      failure = error;
    }
    const mayPass =
      failure instanceof DocumentRequestError ? failure.mayPass : isTransientFetchError(failure);
    // Counted from 1: failures 1 and 2 may recover, the third is thrown.
    if (!mayPass || attempt >= ATTEMPTS || areBooksClosed(road, errorText(failure))) throw failure;
    await recover(attempt);
  }
}
