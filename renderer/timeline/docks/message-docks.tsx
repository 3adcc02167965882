/*
 * Draws two lists of messages that stand outside the conversation: those waiting to be sent and
 * those taken back. Both hand their items, buttons and folded state to one shared list, which
 * draws a head with the count and the first message as a preview. Each dock keeps for itself
 * whether it is folded, while sending, editing and restoring are left to the caller through the
 * message's id.
 */
import { createEffect, createSignal, For, type JSX, on, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { DockHead } from "./dock-head";
import "./docks.css";
import "./message-docks.css";

/** A message that isn't part of the conversation, in a line. */
interface DockMessage {
  /**
   * What the buttons hand back to the caller, so it has to name one message within the list.
   */
  readonly id: string;
  readonly text: string;
}

/**
 * The list keeps no state: the caller holds `isFolded` and changes it in `onToggle`. The order of
 * `items` counts, as the first one is the preview.
 */
interface MessageDockProps {
  items: readonly DockMessage[];
  /** Begins the keys of its texts. */
  name: "session.followupDock" | "session.revertDock";
  isFolded: boolean;
  onToggle: () => void;
  actions: (item: DockMessage) => JSX.Element;
  /** Stays in sight when the messages are folded. */
  note?: JSX.Element;
}

/**
 * The name and the count make up the key of the text: one message takes the "one" form, any other
 * number "other". The list is hidden rather than removed when folded, and the note stands outside
 * it so that it stays.
 */
function MessageDock(props: MessageDockProps) {
  const { t } = useLanguage();
  const count = () => props.items.length;
  return (
    <section class="dock-sheet" data-component="message-dock">
      <DockHead
        label={t(`${props.name}.summary.${count() === 1 ? "one" : "other"}`, { count: count() })}
        preview={props.items[0]?.text}
        isFolded={props.isFolded}
        action={t(`${props.name}.${props.isFolded ? "expand" : "collapse"}`)}
        onToggle={props.onToggle}
      />
      {props.note}
      <ul hidden={props.isFolded}>
        <For each={props.items}>
          {(item) => (
            <li>
              <span>{item.text}</span>
              {props.actions(item)}
            </li>
          )}
        </For>
      </ul>
    </section>
  );
}

export interface FollowupDockProps {
  items: readonly DockMessage[];
  /**
   * The id of the message being sent, or undefined when none is.
   */
  sending?: string | undefined;
  onSend: (id: string) => void;
  onEdit: (id: string) => void;
}

/** Messages that wait for the agent to finish. */
export function SessionFollowupDock(props: FollowupDockProps) {
  const { t } = useLanguage();
  const [isFolded, setFolded] = createSignal(false);
  // One message on its way holds the buttons of all of them, so a second can't be sent or edited
  // meanwhile.
  const isSending = () => props.sending !== undefined;
  return (
    <MessageDock
      name="session.followupDock"
      items={props.items}
      isFolded={isFolded()}
      onToggle={() => setFolded(!isFolded())}
      actions={({ id }) => (
        <>
          <TolvoButton size="small" disabled={isSending()} onClick={() => props.onSend(id)}>
            {t("session.followupDock.sendNow")}
          </TolvoButton>
          <TolvoButton
            variant="ghost"
            size="small"
            disabled={isSending()}
            onClick={() => props.onEdit(id)}
          >
            {t("session.followupDock.edit")}
          </TolvoButton>
        </>
      )}
    />
  );
}

export interface RevertDockProps {
  items: readonly DockMessage[];
  /**
   * While this is set no message can be restored, whichever one it names; `disabled` does the same
   * for other reasons.
   */
  restoring?: string | undefined;
  disabled?: boolean | undefined;
  onRestore: (id: string) => void;
  /** What was done for them and still stands in the books, and the way to take that back too. */
  workLeft?: number | undefined;
  onOpenWork?: (() => void) | undefined;
}

/** Messages that the user took back, and the way to have them again. */
export function SessionRevertDock(props: RevertDockProps) {
  const { t } = useLanguage();
  // Starts folded, unlike the messages that wait, which start open.
  const [isFolded, setFolded] = createSignal(true);
  // Folds the list again when its length or first message changes: restoring one of three leaves
  // two, and the open list closes.
  createEffect(on([() => props.items.length, () => props.items[0]?.id], () => setFolded(true)));
  // A `workLeft` of 0 or undefined draws no note at all, so the text never speaks of zero.
  return (
    <MessageDock
      name="session.revertDock"
      items={props.items}
      isFolded={isFolded()}
      onToggle={() => setFolded(!isFolded())}
      note={
        <Show when={props.workLeft}>
          {(count) => (
            <p data-slot="dock-note">
              <span>
                {t(`session.revertDock.left.${count() === 1 ? "one" : "other"}`, {
                  count: count(),
                })}
              </span>
              <TolvoButton variant="ghost" size="small" onClick={() => props.onOpenWork?.()}>
                {t("session.revertDock.left.open")}
              </TolvoButton>
            </p>
          )}
        </Show>
      }
      actions={({ id }) => (
        <TolvoButton
          size="small"
          disabled={props.disabled || props.restoring !== undefined}
          onClick={() => props.onRestore(id)}
        >
          {t("session.revertDock.restore")}
        </TolvoButton>
      )}
    />
  );
}
