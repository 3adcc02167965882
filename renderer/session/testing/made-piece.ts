import { getFilename } from "../../sync/requests/path-names";

const document = { id: "d1", nature: "AUTRE", stage: "pending", amount: null, metadata: {} };

/** The detail of a piece about which little is known, as far as its screen reads it. */
export const madePiece = (storage_url: string) => ({
  document: { ...document, blocking_reasons: [] },
  source_file: { filename: getFilename(storage_url), storage_url, type: "CSV", metadata: {} },
  sections: {},
});
