import { useCommand } from "../../foundation/commands/context";
import { useLanguage } from "../../foundation/language/context";
import { showToast } from "../../kit/toast/toast";
import { formatServerError } from "../../sync/requests/server-error";
import type { AgentRequests } from "../ask-agent";
import type { SessionScope } from "../scope/session-scope";
import type { ShownSession } from "../shown-session";

/** So long the same request again is the second half of a double click. */
const DOUBLE_CLICK_MS = 1_000;

interface InjectionPlace {
  readonly shown: ShownSession;
  readonly scope: SessionScope;
  readonly requests: AgentRequests;
  readonly showEnd: () => void;
}

/** Hands the agent what another screen wrote for it, in the session on screen or in a new one. */
export function createPromptInjection({ shown, scope, requests, showEnd }: InjectionPlace) {
  const { t } = useLanguage();
  const command = useCommand();

  /** Nothing when a notice has told already why it wasn't sent. */
  async function send(text: string, periodId: string | null): Promise<boolean | undefined> {
    const sessionID = shown.id();
    if (!text) return false;
    if (!sessionID) return requests.inNewSession(text, periodId);
    if (periodId && !shown.isChild()) {
      // The agent must not work on another period than the request means.
      if (!(await scope.choose({ kind: "period", periodId }))) return undefined;
    }
    const isSent = await requests.inSession(sessionID, text);
    if (isSent && shown.id() === sessionID) showEnd();
    return isSent;
  }

  let last = { request: "", at: 0 };
  function isRepeated(prompt: string, periodId: string | null) {
    const before = last;
    last = { request: `${periodId} ${prompt}`, at: Date.now() };
    return last.request === before.request && last.at - before.at < DOUBLE_CLICK_MS;
  }

  return async function askAgent(prompt: string, periodId: string | null): Promise<void> {
    if (isRepeated(prompt, periodId)) return;
    const refusal = { variant: "error", title: "Envoi impossible" } as const;
    try {
      const sent = await send(prompt.trim(), periodId);
      if (sent !== false) return;
      const connect = () => command.trigger("provider.connect");
      showToast({
        ...refusal,
        description: "Session, agent ou modèle indisponible.",
        actions: [{ label: t("command.provider.connect"), onClick: connect }],
      });
    } catch (error) {
      showToast({ ...refusal, description: formatServerError(error, t) });
    }
  };
}
