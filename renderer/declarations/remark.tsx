import { createSignal, For, Show } from "solid-js";
import type { Named } from "../../platform/accounting/records/declarations";
import { announce } from "../foundation/window-events";
import "./remark.css";

type Part = string | Named;

/** Places in the settings, as remarks call them, with their tab. */
const settings = new Map([["Caisse et encaissements", "company"]]);
const places = [...settings.keys()].map((name): Named => ({ name, doc_id: null }));

/** Names stand in lists between brackets, or between quotes: elsewhere the same word is only a word. */
function partsOf(text: string, pieces: readonly Named[]): readonly Part[] {
  const named = [...places, ...pieces];
  const names = named
    .map(({ name }) => name.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"))
    // "Martin et fils" before "Martin".
    .toSorted((one, other) => other.length - one.length);
  return text
    .split(new RegExp(`(?<=\\(|, | et |«\u00a0)(${names.join("|")})(?=, | et |\\)|\u00a0»)`))
    .map((part, place) => (place % 2 && named.find(({ name }) => name === part)) || part);
}

/** Lines may break on both sides of a button, whatever stands there: its marks share a box with it. */
const marks = /^([,)]|\u00a0»)?(.*?)(\(|«\u00a0)?$/s;

const mostShown = 5;

/** Of a long list the names behind the first ones come as a list of their own. */
function foldLists(parts: readonly Part[]): readonly (Part | readonly Part[])[] {
  const folded: (Part | readonly Part[])[] = [];
  let list: Part[] = [];
  const endList = () => {
    const shown = 2 * mostShown - 1;
    const isLong = list.length > shown + 2;
    folded.push(...(isLong ? [...list.slice(0, shown), list.slice(shown)] : list));
    list = [];
  };
  for (const part of parts) {
    if (typeof part !== "string" || (list.length > 0 && /^(, | et )$/.test(part))) list.push(part);
    else {
      endList();
      folded.push(part);
    }
  }
  endList();
  return folded;
}

/** What a return says of itself; a click on a piece, a movement or a setting that it names opens that. */
export function Remark(props: {
  readonly text: string;
  readonly named: readonly Named[] | undefined;
  /** Before something opens: what stands in front of it makes way. */
  readonly onOpen?: () => void;
}) {
  function open({ name, doc_id, movement }: Named) {
    props.onOpen?.();
    const tab = settings.get(name);
    if (tab) {
      announce("tolvo-open-settings", { tab, section: name });
      return;
    }
    announce("tolvo-open-document", {
      doc_id: doc_id ?? "",
      ...(movement && { section: "reconciliation", movement }),
    });
  }
  function draw(part: Part, place: number, parts: readonly (Part | readonly Part[])[]) {
    const [before, after] = [parts[place - 1], parts[place + 1]];
    if (typeof part === "string") {
      const [, closing = "", text = "", opening = ""] = marks.exec(part) ?? [];
      return [isNamed(before) ? "" : closing, text, isNamed(after) ? "" : opening].join("");
    }
    return (
      <span class="remark-name">
        {typeof before === "string" && marks.exec(before)?.[3]}
        <button type="button" class="tolvo-canon-link" title={part.name} onClick={() => open(part)}>
          {part.name}
        </button>
        {typeof after === "string" && marks.exec(after)?.[1]}
      </span>
    );
  }
  function Others(own: { readonly parts: readonly Part[] }) {
    const [isOpen, setOpen] = createSignal(false);
    return (
      <Show
        when={isOpen()}
        fallback={
          <>
            {" et "}
            <button type="button" class="tolvo-canon-link" onClick={() => setOpen(true)}>
              {own.parts.length / 2} autres
            </button>
          </>
        }
      >
        <For each={own.parts}>{(part, place) => draw(part, place(), own.parts)}</For>
      </Show>
    );
  }
  const parts = () => foldLists(partsOf(props.text, props.named ?? []));
  return (
    <p>
      <For each={parts()}>
        {(part, place) => (isList(part) ? <Others parts={part} /> : draw(part, place(), parts()))}
      </For>
    </p>
  );
}

const isNamed = (part: Part | readonly Part[] | undefined) =>
  typeof part === "object" && !isList(part);

const isList = (part: Part | readonly Part[]): part is readonly Part[] => Array.isArray(part);
