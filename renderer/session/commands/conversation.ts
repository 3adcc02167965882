/*
 * Builds the commands that start, undo, redo, compact and fork a conversation, and those that step
 * through its messages. Each call of the returned function reads the shown session anew and
 * derives from it what is disabled; the handlers then work with the values of that reading. Undo,
 * redo, fork and stepping are passed on to the helpers given or made here, while compacting asks
 * the server directly.
 */
import { useNavigate } from "@solidjs/router";
import { tellFailure } from "../../forms/failure";
import type { CommandOption } from "../../foundation/commands/registry";
import { useLanguage } from "../../foundation/language/context";
import { announce } from "../../foundation/window-events";
import { showToast } from "../../kit/toast/toast";
import { useLocal } from "../../state/models/local";
import { useSDK } from "../../sync/bundles/contexts";
import { formatServerError } from "../../sync/requests/server-error";
import { useFork } from "../conversation/fork";
import type { MessageWays } from "../conversation/messages";
import type { Rollback } from "../conversation/rollback";
import type { ShownSession } from "../shown-session";

/** A new conversation, and all that goes through the messages of this one. */
export function conversationCommands(
  shown: ShownSession,
  messages: MessageWays,
  rollback: Rollback,
  focusPrompt: () => void,
) {
  const { client } = useSDK();
  const { t } = useLanguage();
  const local = useLocal();
  const navigate = useNavigate();
  const fork = useFork(shown, focusPrompt);

  // Needs a current model, since the request names one; without it a toast says so and nothing is
  // sent. A failed request is told here and not thrown on, which is why the caller can leave the
  // promise unawaited.
  async function compact(sessionID: string) {
    const model = local.model.current();
    if (!model) {
      const description = t("toast.model.none.description");
      showToast({ title: t("toast.model.none.title"), description });
      return;
    }
    try {
      const chosen = { modelID: model.id, providerID: model.provider.id };
      await client.session.summarize({ sessionID, ...chosen });
    } catch (error) {
      const description = formatServerError(error, t);
      tellFailure(description, t("common.requestFailed"));
    }
  }

  return (): CommandOption[] => {
    const category = t("command.category.session");
    const sessionID = shown.id();
    const last = shown.lastUserMessage();
    // Present while the session is rolled back to a message. It both enables redo and tells the
    // rollback where to restore from.
    const marker = shown.info()?.revert?.messageID;
    return [
      {
        id: "session.new",
        title: t("command.session.new"),
        description: t("command.session.new.description"),
        category,
        keybind: "mod+shift+s",
        slash: "new",
        // The path has no session id, which leads to the folder's empty session page. The event is
        // announced after the navigation was asked for.
        onSelect() {
          navigate(`/${shown.dir()}/session`);
          announce("tolvo-show-conversation");
        },
      },
      {
        id: "session.undo",
        title: t("command.session.undo"),
        description: t("command.session.undo.description"),
        category,
        slash: "undo",
        disabled: !last,
        // The check repeats the disabled state, so a call without a user message does nothing. The
        // session id comes from the message itself.
        onSelect: () => last && void rollback.rollBack(last.sessionID, last.id),
      },
      {
        id: "session.redo",
        title: t("command.session.redo"),
        description: t("command.session.redo.description"),
        category,
        slash: "redo",
        disabled: !marker,
        onSelect: () => marker && void rollback.restore(marker),
      },
      {
        id: "session.compact",
        title: t("command.session.compact"),
        description: t("command.session.compact.description"),
        category,
        slash: "compact",
        disabled: !last,
        // Disabled without a user message, yet the handler needs just the session id and checks
        // that.
        onSelect: () => sessionID && void compact(sessionID),
      },
      {
        id: "session.fork",
        title: t("command.session.fork"),
        description: t("command.session.fork.description"),
        category,
        slash: "fork",
        disabled: !last,
        onSelect: fork,
      },
      {
        id: "message.previous",
        title: t("command.message.previous"),
        description: t("command.message.previous.description"),
        category,
        keybind: "mod+alt+[",
        disabled: !sessionID,
        // Steps are relative: -1 goes to the previous message, 1 to the next.
        onSelect: () => messages.step(-1),
      },
      {
        id: "message.next",
        title: t("command.message.next"),
        description: t("command.message.next.description"),
        category,
        keybind: "mod+alt+]",
        disabled: !sessionID,
        onSelect: () => messages.step(1),
      },
    ];
  };
}
