import {
  createContext,
  createEffect,
  createRoot,
  createSignal,
  For,
  getOwner,
  type JSX,
  type Owner,
  onCleanup,
  type ParentProps,
  Suspense,
  startTransition,
  useContext,
} from "solid-js";
import { type PopoverLayer, tolvoPopoverLayers } from "../popover/layers";
import { takeBackText } from "../text-field/unsaved-text";
import { type EarlyKeys, holdEarlyKeys } from "./early-keys";
import { holdsEntries } from "./entered";
import { watchFocus } from "./focus";
import { type Dismissal, ModalLayer } from "./layer";
import { LeaveQuestion } from "./leave-question";

/** How long a closed dialog stays on the page for its exit; `layer.css` and the frames keep to it. */
const EXIT_MS = 100;

interface DialogOptions {
  /** False leaves closing to code: Escape, the overlay and close buttons do nothing. */
  userDismissible?: boolean;
  /** Nothing in it is loaded first: it opens at once, whatever the page waits for. */
  isLoaded?: boolean;
}

interface DialogEntry {
  id: string;
  node: JSX.Element;
  owner: Owner;
  /** Who asked for it; nobody did for the question whether to leave another one. */
  caller: Owner | undefined;
  userDismissible: boolean;
  onClose: (() => void) | undefined;
  setClosing: (closing: boolean) => void;
  dispose: () => void;
  /** Has the focus back when the dialog is gone. */
  opener: Element | null;
  /** Runs from the close of the entry to its removal. */
  removal: ReturnType<typeof setTimeout> | undefined;
  /** Popups that were open before, so beneath this dialog. */
  covered: WeakSet<PopoverLayer>;
  /** Whether something was entered that would go with it. */
  isEntered: () => boolean;
  /** Calls once nothing is entered any more, as long as the caller is there. */
  onEmptied: (then: () => void) => void;
  early: EarlyKeys;
}

interface Opening {
  element: () => JSX.Element;
  owner: Owner;
  caller: Owner | undefined;
  onClose: (() => void) | undefined;
  options: DialogOptions | undefined;
}

/** The id of the dialog around a component. */
const AroundContext = createContext<string>();

/** What has the focus, or the trigger of its menu or popover: these go as the dialog opens. */
function openerOf(focused: Element | null): Element | null {
  let opener = focused;
  for (let menu = opener?.closest("[role=menu]"); menu; menu = opener?.closest("[role=menu]")) {
    opener = document.getElementById(menu.getAttribute("aria-labelledby") ?? "");
  }
  // The innermost one comes last.
  for (const layer of [...tolvoPopoverLayers].reverse()) {
    if (layer.content()?.contains(opener)) opener = layer.trigger() ?? null;
  }
  return opener;
}

/** What saves itself does so when its field is left, and says what is wrong with it while its screen stands. */
function leaveField() {
  const field = document.activeElement;
  if (field?.matches("input, textarea")) field.closest<HTMLElement>("[role=dialog]")?.focus();
}

function createDialogStack() {
  // Signals hold back writes made in a transition; the list itself is always current.
  let entries: DialogEntry[] = [];
  const [shown, setShown] = createSignal(entries);
  let closing: DialogEntry | undefined;
  let isGone = false;
  const focused = watchFocus();
  /** The question whether to leave a dialog: it goes with it. */
  let asked: { readonly about: DialogEntry; readonly question: DialogEntry } | undefined;
  /** True while an Escape meant for a popup travels on; the control kit would close the dialog on it. */
  let escapeForPopup = false;
  /** Where Escape leads inside a dialog, with its id; the innermost page comes last. */
  let backs: readonly { id: string; back: () => void }[] = [];

  const update = (next: DialogEntry[]) => {
    entries = next;
    setShown(next);
  };

  function remove(entry: DialogEntry) {
    entry.dispose();
    update(entries.filter((other) => other !== entry));
    if (closing === entry) closing = undefined;
  }

  function close(isMeant: (entry: DialogEntry) => boolean) {
    const entry = entries.findLast(isMeant);
    if (!entry || entry.removal !== undefined || closing) return;
    if (asked?.about === entry) remove(asked.question);
    if (asked?.about === entry || asked?.question === entry) asked = undefined;
    closing = entry;
    entry.removal = setTimeout(() => remove(entry), EXIT_MS);
    entry.setClosing(true);
    entry.onClose?.();
  }

  /** What was typed is lost to no click beside it, and to Escape only by an answer. */
  function leave(entry: DialogEntry, way: () => void) {
    if (!entry.isEntered()) {
      leaveField();
      return way();
    }
    const settle = () => {
      if (asked) remove(asked.question);
      asked = undefined;
    };
    const element = () => {
      // Its form was sent before, and is taken by now: nothing is left to lose.
      entry.onEmptied(settle);
      const leaveIt = () => {
        settle();
        way();
      };
      return <LeaveQuestion onStay={() => close((one) => one !== entry)} onLeave={leaveIt} />;
    };
    const { owner } = entry;
    push({ element, owner, caller: undefined, onClose: undefined, options: undefined });
    const question = entries.at(-1);
    if (question && question !== entry) asked = { about: entry, question };
  }

  function dismiss(id: string | undefined, from: Dismissal) {
    const entry = entries.find((one) => one.id === id);
    if (!entry?.userDismissible || entry.removal !== undefined) return;
    if (from === "beside" && entry.isEntered()) return;
    leave(entry, () => close((one) => one === entry));
  }

  function mount({ element, owner, caller, onClose, options }: Opening, opener: Element | null) {
    // Opening waits for its transition; nobody would ever close what comes after the end.
    if (isGone) return;
    const layer = entries.length;
    const id = Math.random().toString(36).slice(2);
    const userDismissible = options?.userDismissible ?? true;
    let frame: HTMLElement | undefined;
    const isEntered = () => frame !== undefined && holdsEntries(frame);
    function onEmptied(then: () => void) {
      const watch = new MutationObserver(() => isEntered() || then());
      const what = { childList: true, subtree: true, attributeFilter: ["data-entered"] };
      if (frame) watch.observe(frame, what);
      onCleanup(() => watch.disconnect());
    }
    const early = holdEarlyKeys();
    const covered = new WeakSet(tolvoPopoverLayers);
    const root = createRoot((dispose) => {
      const [isClosing, setClosing] = createSignal(false);
      const node = (
        // The layer stands beside the page: what loads in it hides neither of them.
        <Suspense>
          <ModalLayer
            layer={layer}
            open={!isClosing()}
            opener={opener}
            ref={(element) => {
              frame = element;
              element.addEventListener("focusin", ({ target }) => early.hand(target));
            }}
            onDismiss={(from) => {
              if (!escapeForPopup) dismiss(id, from);
            }}
          >
            <AroundContext.Provider value={id}>{element()}</AroundContext.Provider>
          </ModalLayer>
        </Suspense>
      );
      return { node, dispose, setClosing };
    }, owner);
    const known = {
      id,
      userDismissible,
      owner,
      caller,
      onClose,
      opener,
      covered,
      early,
      isEntered,
      onEmptied,
    };
    update([...entries, { ...known, ...root, removal: undefined }]);
  }

  function clear() {
    for (const entry of entries) {
      clearTimeout(entry.removal);
      entry.dispose();
    }
    update([]);
    closing = undefined;
  }

  function show(opening: Opening) {
    const opener = entries[0]?.opener ?? openerOf(focused());
    clear();
    mount(opening, opener);
  }

  function push(opening: Opening) {
    const top = entries.at(-1);
    closing = undefined;
    mount(opening, top?.removal === undefined ? openerOf(focused()) : top.opener);
  }

  function onKeyDown(event: KeyboardEvent) {
    // A popup that took the key itself may have registered first.
    if (event.key !== "Escape" || event.defaultPrevented) return;
    const top = entries.at(-1);
    if ([...tolvoPopoverLayers].some((popup) => !top?.covered.has(popup))) {
      escapeForPopup = true;
      setTimeout(() => {
        escapeForPopup = false;
      });
      return;
    }
    event.preventDefault();
    event.stopPropagation();
    if (takeBackText()) return;
    const page = backs.findLast(({ id }) => id === top?.id);
    if (top && page) leave(top, page.back);
    else dismiss(top?.id, "inside");
  }

  function leaveBy(id: string | undefined, way: () => void) {
    const entry = entries.find((one) => one.id === id);
    if (entry) leave(entry, way);
    else way();
  }

  function escapeBy(id: string, back: () => void) {
    const page = { id, back };
    backs = [...backs, page];
    onCleanup(() => {
      backs = backs.filter((other) => other !== page);
    });
  }

  /** A key that is held on means what it was pressed in: neither what that opened nor what lay behind it. */
  let pressedIn: string | undefined;
  function dropStray(event: KeyboardEvent) {
    const front = entries.at(-1);
    if (!event.repeat) pressedIn = front?.id;
    // A button that asks once more, or the next one that has the focus, would be answered by the same press.
    const pressesAgain =
      event.repeat &&
      event.key === "Enter" &&
      event.target instanceof Element &&
      event.target.closest("button") !== null;
    // What is typed while a dialog loads is meant for it, and never for the page behind.
    const isEarly = front?.early.take(event);
    if (pressesAgain || pressedIn !== front?.id || isEarly) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  }
  window.addEventListener("keydown", dropStray, true);
  onCleanup(() => window.removeEventListener("keydown", dropStray, true));

  /** The browser asks before a reload or the end of the window. */
  function onLeavePage(event: BeforeUnloadEvent) {
    if (entries.some(({ isEntered }) => isEntered())) event.preventDefault();
  }

  createEffect(() => {
    if (shown().length === 0) return;
    window.addEventListener("keydown", onKeyDown, true);
    window.addEventListener("beforeunload", onLeavePage);
    onCleanup(() => {
      window.removeEventListener("keydown", onKeyDown, true);
      window.removeEventListener("beforeunload", onLeavePage);
    });
  });

  onCleanup(() => {
    isGone = true;
    clear();
  });

  /** Whoever is in a dialog may go with it; one on its way out lends the page nothing. */
  function ownerFor(isInside: boolean): Owner | undefined {
    const top = entries.at(-1);
    return isInside || top?.removal === undefined ? top?.owner : undefined;
  }

  return { shown, show, push, close, clear, escapeBy, leaveBy, ownerFor };
}

const DialogContext = createContext<ReturnType<typeof createDialogStack>>();

export function DialogProvider(props: ParentProps) {
  const stack = createDialogStack();
  return (
    <DialogContext.Provider value={stack}>
      {props.children}
      <div data-component="dialog-stack">
        <For each={stack.shown()}>{(entry) => entry.node}</For>
      </div>
    </DialogContext.Provider>
  );
}

/** Call it while a component is set up: dialogs see the services of the screen that opens them. */
export function useDialog() {
  const stack = useContext(DialogContext);
  const caller = getOwner();
  const around = useContext(AroundContext);
  if (!stack || !caller) throw new Error("useDialog must be used within a DialogProvider");

  const open =
    (change: (opening: Opening) => void) =>
    (element: () => JSX.Element, onClose?: () => void, options?: DialogOptions) => {
      for (const layer of tolvoPopoverLayers) layer.letGoOfFocus?.();
      const mount = () => {
        const owner = stack.ownerFor(around !== undefined) ?? caller;
        change({ element, onClose, options, owner, caller });
      };
      // A transition ends with all others that are under way, such as that to another page.
      return options?.isLoaded ? Promise.resolve().then(mount) : startTransition(mount);
    };

  return {
    /** The dialog in front; unset when none is up. */
    get active(): DialogEntry | undefined {
      return stack.shown().at(-1);
    },
    /** Whether one takes the keys: one on its way out doesn't. */
    get isInUse(): boolean {
      return stack.shown().some(({ removal }) => removal === undefined);
    },
    /** Replaces all open dialogs by one. */
    show: open(stack.show),
    /** Puts a dialog in front of the open ones. */
    push: open(stack.push),
    /** As long as the caller is there, Escape does this in place of closing the dialog around him. */
    escapeBy: (back: () => void) => around && stack.escapeBy(around, back),
    /** Goes to another page of the dialog around the caller; asks first when something was entered in this one. */
    leave: (way: () => void) => stack.leaveBy(around, way),
    /** Closes the dialog around the caller, or the last one that he opened: others belong to somebody else. */
    close: () => stack.close((entry) => entry.id === around || entry.caller === caller),
    /** What they were about is gone. */
    closeAll: stack.clear,
  };
}
