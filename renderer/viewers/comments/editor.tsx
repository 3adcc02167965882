/*
 * Lets the user write a comment in a textarea, with paths suggested after an "@". The text belongs
 * to the caller: input goes out through `onInput`, comes back as `value`, and is written to the
 * element only when it differs. Input, clicks and caret moves all lead to `readMention`, which
 * sets the mention and queries the list; `pick` then puts the chosen path into the text. Keys go
 * to the open mention first, and to the editor's own Escape and Enter if it doesn't take them.
 */
import { createEffect, createSignal, For, onMount, Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { FileIcon } from "../../kit/icons/file-icon";
import { useFilteredList } from "../../kit/list/filtered-list";
import { getDirectory, getFilename } from "../../sync/requests/path-names";
import { LineCommentAnchor } from "./anchor";
import { currentMention, type MentionQuery, type MentionSource, selectMention } from "./mentions";

interface LineCommentEditorProps {
  id?: string | undefined;
  value: string;
  /** The lines in words. */
  selection: string;
  onInput: (text: string) => void;
  onCancel: () => void;
  /**
   * Gets the text trimmed, and is not called for blank text.
   */
  onSubmit: (text: string) => void;
  mention?: MentionSource | undefined;
  submitLabel?: string | undefined;
}

/**
 * Bounds what is drawn; `candidates()` itself isn't cut.
 */
const SHOWN_MENTIONS = 10;

/** A press on a button or a path leaves the caret where it is. */
const keepFocus = (event: MouseEvent) => {
  // Focus moves on mousedown, so preventing it at the click would be too late.
  event.preventDefault();
  event.stopPropagation();
};

export function LineCommentEditor(props: LineCommentEditorProps) {
  const { t } = useI18n();
  // Undefined when the caret isn't at the end of a mention, or once the list was closed.
  const [mention, setMention] = createSignal<MentionQuery>();
  let textarea: HTMLTextAreaElement | undefined;

  // A lone "@" has an empty query and suggests nothing. A source that fails counts as one without
  // results, so writing goes on undisturbed.
  const list = useFilteredList<string>({
    items: async (query) =>
      query ? [...((await props.mention?.items(query).catch(() => [])) ?? [])] : [],
    key: (path) => path,
    skipFilter: () => true,
    onSelect: pick,
  });
  // Asks for the mention too, since the list may still hold the paths of an earlier query.
  const candidates = () => (mention() ? list.flat() : []);

  function readMention() {
    if (!textarea || !props.mention) return;
    const { value, selectionStart, selectionEnd } = textarea;
    const found = selectionStart === selectionEnd ? currentMention(value, selectionEnd) : undefined;
    setMention(found);
    list.onInput(found?.query ?? "");
  }

  function pick(path: string) {
    const query = mention();
    if (!query || !textarea) return;
    const { text, caret } = selectMention(textarea.value, query, path);
    // At once: whoever writes on would else find the caret before the next letters.
    textarea.value = text;
    // The caret can lie beyond the end of the old text, where it would be cut back, so the value
    // has to be set first.
    textarea.setSelectionRange(caret, caret);
    textarea.focus();
    // Setting the value by script fires no input event, so the caller is told here.
    props.onInput(text);
    setMention(undefined);
  }

  function submit() {
    // Enter comes here without passing the disabled button, so blank text has to be stopped here
    // as well.
    const text = props.value.trim();
    if (text) props.onSubmit(text);
  }

  /** Whether the open list took the key. */
  function onListKey(event: KeyboardEvent): boolean {
    // Closes the mention and keeps the draft; with the mention gone, the next Escape reaches the
    // editor and cancels.
    if (event.key === "Escape") {
      setMention(undefined);
      event.preventDefault();
      return true;
    }
    // With nothing to choose from, Enter still submits and Tab still moves on.
    if (candidates().length === 0) return false;
    if (event.key === "Tab") {
      // An index below 0 means that no entry is active; Tab then takes the first.
      pick(candidates()[Math.max(0, list.activeIndex())] ?? "");
      event.preventDefault();
      return true;
    }
    list.onKeyDown(event);
    // The list tells that it used a key by preventing its default; other keys go on to the editor.
    return event.defaultPrevented;
  }

  function onKeyDown(event: KeyboardEvent) {
    // While an input method composes a word, Enter confirms that word and must not submit. Some
    // browsers mark such keys only by the code 229.
    if (event.isComposing || event.keyCode === 229) return;
    event.stopPropagation();
    if (mention() && onListKey(event)) return;
    if (event.key === "Escape") {
      event.preventDefault();
      textarea?.blur();
      props.onCancel();
    } else if (event.key === "Enter" && !event.shiftKey) {
      event.preventDefault();
      submit();
    }
  }

  // Waits a frame because the element may not be in the document yet at mount, and focus does
  // nothing there.
  onMount(() => requestAnimationFrame(() => textarea?.focus({ preventScroll: true })));
  createEffect(() => {
    // Set by hand: a value that comes back unchanged must not move the caret.
    if (textarea && textarea.value !== props.value) textarea.value = props.value;
  });

  return (
    <LineCommentAnchor id={props.id} variant="editor" open onClick={() => textarea?.focus()}>
      <div data-slot="line-comment-editor">
        <textarea
          ref={textarea}
          data-slot="line-comment-textarea"
          rows={3}
          placeholder={t("ui.lineComment.placeholder")}
          aria-label={t("ui.lineComment.placeholder")}
          onInput={(event) => {
            props.onInput(event.currentTarget.value);
            readMention();
          }}
          onKeyDown={onKeyDown}
          onClick={readMention}
          on:selectionchange={readMention}
        />
        <Show when={candidates().length > 0}>
          <div data-slot="line-comment-mention-list">
            <For each={candidates().slice(0, SHOWN_MENTIONS)}>
              {(path) => (
                <MentionItem
                  path={path}
                  isActive={list.active() === path}
                  onEnter={() => list.setActive(path)}
                  onPick={() => pick(path)}
                />
              )}
            </For>
          </div>
        </Show>
        <div data-slot="line-comment-actions">
          <div data-slot="line-comment-editor-label">
            {t("ui.lineComment.editorLabel.prefix")}
            {props.selection}
            {t("ui.lineComment.editorLabel.suffix")}
          </div>
          <TolvoButton
            data-slot="line-comment-action"
            variant="ghost"
            size="small"
            onMouseDown={keepFocus}
            onClick={(event) => {
              // A click that went on to the anchor would put the focus back into the textarea.
              event.stopPropagation();
              props.onCancel();
            }}
          >
            {t("ui.common.cancel")}
          </TolvoButton>
          <TolvoButton
            data-slot="line-comment-action"
            variant="primary"
            size="small"
            disabled={props.value.trim() === ""}
            onMouseDown={keepFocus}
            onClick={(event) => {
              event.stopPropagation();
              submit();
            }}
          >
            {props.submitLabel ?? t("ui.lineComment.submit")}
          </TolvoButton>
        </div>
      </div>
    </LineCommentAnchor>
  );
}

/**
 * A folder's path is shown whole in the directory part. A file's is split into directory and name,
 * and a directory that is just "/" is left blank.
 */
function MentionItem(props: {
  path: string;
  isActive: boolean;
  onEnter: () => void;
  onPick: () => void;
}) {
  const isFolder = () => props.path.endsWith("/");
  return (
    <button
      type="button"
      tabIndex={-1}
      data-slot="line-comment-mention-item"
      data-active={props.isActive ? "" : undefined}
      onMouseEnter={() => props.onEnter()}
      onMouseDown={keepFocus}
      onClick={(event) => {
        event.stopPropagation();
        props.onPick();
      }}
    >
      <FileIcon node={{ path: props.path, type: isFolder() ? "directory" : "file" }} />
      <span data-slot="line-comment-mention-path">
        <span data-slot="line-comment-mention-dir">
          {isFolder() ? props.path : getDirectory(props.path).replace(/^\/$/, "")}
        </span>
        <Show when={!isFolder()}>
          <span data-slot="line-comment-mention-file">{getFilename(props.path)}</span>
        </Show>
      </span>
    </button>
  );
}
