import { recordOf } from "../../unknown";
import type { Session } from "../client/records";
import type { AgentHost } from "../host";

/** The agent's own prompt, and where and when it works. */
export function instructions(host: AgentHost, prompt: string, session: Session): string {
  const [folder = session.directory, ...others] = host.config.readable(session.directory);
  const scope = workContext(session, host);
  return [
    prompt.trim(),
    [
      `Nous sommes le ${new Date().toLocaleDateString("fr-FR", { dateStyle: "full" })}.`,
      `Dossier de travail : ${folder}`,
      ...others.map((other) => `Dossier des pièces, en lecture : ${other}`),
      ...(scope ? [`Cette conversation porte sur : ${scope}`] : []),
    ].join("\n"),
  ].join("\n\n");
}

/** The period that the page chose for this conversation, or for the one that started it. */
function workContext(session: Session, host: AgentHost): string | undefined {
  const { label, period_id: id } = recordOf(recordOf(session.metadata?.tolvo).work_context);
  if (label !== undefined) return `${label}${id ? ` (period_id : ${id})` : ""}`;
  const parent = session.parentID && host.conversations.session(session.parentID);
  return parent ? workContext(parent, host) : undefined;
}
