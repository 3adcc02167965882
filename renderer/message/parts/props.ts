import type { Message, Part } from "../../../platform/agent-server/client";

/** What a view of one part is given; each reads what concerns it. */
export interface PartProps<Kind extends Part = Part> {
  part: Kind;
  message: Message;
  /** The one text part with a copy bar; null for none, absent for the message's last. */
  showAssistantCopyPartID?: string | null | undefined;
  turnDurationMs?: number | undefined;
  hideDetails?: boolean | undefined;
  defaultOpen?: boolean | undefined;
  /** Given together with `onToolOpenChange`, whose owner then keeps whether a call's card is open. */
  toolOpen?: boolean | undefined;
  onToolOpenChange?: ((open: boolean) => void) | undefined;
}
