import { For } from "solid-js";
import type { Named } from "../../platform/accounting/records/declarations";
import { announce } from "../foundation/window-events";

/** Names stand in lists between brackets: elsewhere the same word is only a word. */
function partsOf(text: string, named: readonly Named[]): readonly (string | Named)[] {
  if (named.length === 0) return [text];
  const names = named
    .map(({ name }) => name.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"))
    // "Martin et fils" before "Martin".
    .toSorted((one, other) => other.length - one.length);
  return text
    .split(new RegExp(`(?<=\\(|, | et )(${names.join("|")})(?=, | et |\\))`))
    .map((part, place) => (place % 2 && named.find(({ name }) => name === part)) || part);
}

/** What a return says of itself; a click on a piece or movement that it names opens that. */
export function Remark(props: {
  readonly text: string;
  readonly named: readonly Named[] | undefined;
  /** Before something opens: what stands in front of it makes way. */
  readonly onOpen?: () => void;
}) {
  function open({ doc_id, movement }: Named) {
    props.onOpen?.();
    announce("tolvo-open-document", {
      doc_id: doc_id ?? "",
      ...(movement && { section: "reconciliation", movement }),
    });
  }
  return (
    <p>
      <For each={partsOf(props.text, props.named ?? [])}>
        {(part) =>
          typeof part === "string" ? (
            part
          ) : (
            <button type="button" class="tolvo-canon-link" onClick={() => open(part)}>
              {part.name}
            </button>
          )
        }
      </For>
    </p>
  );
}
