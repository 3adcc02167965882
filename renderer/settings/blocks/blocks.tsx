/*
 * Lays out the pages of the settings: a page that can be a form, its header, sections, values,
 * badges, empty states and a filter. Header and section also steer the keyboard: the header ties
 * Escape and its button to the way back, and a section that was asked for takes the focus when it
 * mounts. The filter keeps no text of its own and leaves that to its caller.
 */
import {
  createContext,
  createEffect,
  type JSX,
  onMount,
  type ParentProps,
  Show,
  useContext,
} from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { IconButton } from "../../kit/button/icon-button";
import { classNames } from "../../kit/classes";
import { useDialog } from "../../kit/dialog/stack";
import { firstFocusable } from "../../kit/focusable";
import { TolvoSearchField } from "../../kit/text-field/tolvo-search-field";
import { watchTyping } from "../../kit/text-field/unsaved-text";
import { BackButton } from "./back-button";
import "./blocks.css";

/* What every page of the settings is laid out with. */

export function SettingsPage(
  /** With `onSubmit` it is a form: Enter in a field does what its submit button does. */
  props: ParentProps<{ class?: string; onSubmit?: () => void; isEntered?: boolean }>,
) {
  // Made once and used by both branches below, so that the children aren't created twice and their
  // state survives a change between form and plain page.
  const inner = <div class="tolvo-settings-page-inner">{props.children}</div>;
  // A function, so that the class follows when `props.class` changes.
  const classes = () => classNames("tolvo-settings-page", props.class);
  return (
    <Show
      when={props.onSubmit}
      fallback={
        <div ref={watchTyping} class={classes()}>
          {inner}
        </div>
      }
    >
      <form
        class={classes()}
        data-entered={props.isEntered}
        onSubmit={(event) => {
          // Without this the browser would send the form itself and load the page anew.
          event.preventDefault();
          props.onSubmit?.();
        }}
      >
        {inner}
      </form>
    </Show>
  );
}

export function SettingsHeader(props: {
  title: string;
  description?: string | undefined;
  actions?: JSX.Element;
  /** Leads from a part of the tab to its list. */
  onBack?: (() => void) | undefined;
}) {
  const dialog = useDialog();
  // Escape is claimed only where there is a way back. The handler reads `onBack` when it is
  // called, so it runs the one that is current then.
  createEffect(() => {
    if (props.onBack) dialog.escapeBy(() => props.onBack?.());
  });
  // The button doesn't call `onBack` directly but hands it to `dialog.leave`. In `back()()` the
  // first call reads the accessor that `Show` gives, the second runs the handler.
  return (
    <header class="tolvo-settings-header">
      <div class="tolvo-settings-header-row">
        <Show when={props.onBack}>
          {(back) => (
            <div class="tolvo-dialog-header-leading">
              <BackButton label="Retour" onClick={() => dialog.leave(() => back()())} />
            </div>
          )}
        </Show>
        <h2 class="tolvo-settings-header-title">{props.title}</h2>
        <Show when={props.actions}>
          <div class="tolvo-settings-header-actions">{props.actions}</div>
        </Show>
      </div>
      <Show when={props.description}>
        <p class="tolvo-settings-header-description">{props.description}</p>
      </Show>
    </header>
  );
}

/** Whether the settings were opened for the section of this title; says so once. */
export const AskedSection = createContext<(title: JSX.Element) => boolean>(() => false);

export function SettingsSection(
  props: ParentProps<{ title?: JSX.Element; description?: string; class?: string }>,
) {
  // Outside a provider the default answers false, and the section mounts without taking the focus.
  const isAsked = useContext(AskedSection);
  let host!: HTMLElement;
  // Waits for the mount, as `host` has no element before. The question is put once for each
  // mounted section, since a yes is given only once.
  onMount(() => {
    if (!isAsked(props.title)) return;
    // The focus is set without scrolling, so that the centring below alone decides the position. A
    // section without a control, such as one that is still empty, is itself brought into view.
    const control = firstFocusable(host);
    control?.focus({ preventScroll: true });
    // The page's head stands above, as high as a narrow window makes it.
    (control ?? host).scrollIntoView({ block: "center" });
  });
  return (
    <section ref={host} class={classNames("tolvo-settings-section", props.class)}>
      <Show when={props.title}>
        <h3 class="tolvo-canon-section-title">{props.title}</h3>
      </Show>
      <Show when={props.description}>
        <p class="tolvo-canon-section-sub">{props.description}</p>
      </Show>
      <div class="settings-section-rows">{props.children}</div>
    </section>
  );
}

/**
 * `data-mono` is left off entirely when not wanted, so a style that asks for the attribute doesn't
 * match.
 */
export function SettingsValue(props: ParentProps<{ mono?: boolean }>) {
  return (
    <span class="settings-value" data-mono={props.mono ? "true" : undefined}>
      {props.children}
    </span>
  );
}

/**
 * The tone reaches the stylesheet as an attribute, not as a class.
 */
export function SettingsBadge(props: ParentProps<{ tone: "warning" | "success" | "neutral" }>) {
  return (
    <span class="tolvo-canon-badge" data-tone={props.tone}>
      {props.children}
    </span>
  );
}

/** In place of rows: nothing yet, still reading, or not set up. */
export function SettingsEmpty(props: {
  title: string;
  description?: string | undefined;
  /**
   * Stands below the texts, for instance a button that adds the first record.
   */
  action?: JSX.Element;
}) {
  return (
    <div class="settings-empty">
      <p>{props.title}</p>
      <Show when={props.description}>
        <p class="settings-empty-description">{props.description}</p>
      </Show>
      {props.action}
    </div>
  );
}

/** Narrows the rows below it; what is typed can be taken back by one press. */
export function SettingsFilter(props: {
  label: string;
  value: string;
  /**
   * Gets each new text, and an empty one from the clear button; the caller must give it back
   * through `value`.
   */
  onChange: (text: string) => void;
}) {
  const { t } = useLanguage();
  let host: HTMLDivElement | undefined;

  // The clear button goes away with the text, and the focus it had would be lost; so the field
  // takes it and typing can go on.
  function clear() {
    props.onChange("");
    host?.querySelector("input")?.focus();
  }

  return (
    <div ref={host} class="settings-filter">
      <TolvoSearchField label={props.label} value={props.value} onSearch={props.onChange}>
        <Show when={props.value}>
          <IconButton
            icon="circle-x"
            variant="ghost"
            aria-label={t("common.clear")}
            onClick={clear}
          />
        </Show>
      </TolvoSearchField>
    </div>
  );
}
