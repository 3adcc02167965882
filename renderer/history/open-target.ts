import { announce } from "../foundation/window-events";

/** Opens what an action was about: "document://id#section" or "declaration://period/form". */
export function openTarget(target: string): void {
  const [, doc_id, section] = /^document:\/\/([^#]+)(?:#(.+))?$/.exec(target) ?? [];
  const [, periodId, formCode] = /^declaration:\/\/([^/]+)\/(.+)$/.exec(target) ?? [];
  if (doc_id) announce("tolvo-open-document", { doc_id, ...(section && { section }) });
  else if (periodId)
    announce("tolvo-open-declarations", { periodId, ...(formCode && { formCode }) });
}
