/*
 * Shows what the agent asks permission for and hands the user's decision to the caller. The
 * patterns are drawn with hidden signs spelled out, in a list that is watched for scrolling. If
 * they don't fit, both ways of allowing stay held until the end was in sight, while denying is
 * held only during an answer under way.
 */
import { createSignal, createUniqueId, For, onCleanup, Show } from "solid-js";
import type { PermissionRequest } from "../../../platform/agent-server/client";
import { useLanguage } from "../../foundation/language/context";
import { appDictEn } from "../../i18n/en";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { PermissionResponse } from "./composer-state";
import { RequestDock } from "./request-dock";
import "./permission-dock.css";

/** The agent can ask for tools that the page has no words for. */
const isText = (key: string): key is keyof typeof appDictEn => Object.hasOwn(appDictEn, key);

/** Signs that can't be seen, or that turn the order of others, are named. */
const seen = (text: string) =>
  text.replace(/[^\P{C}\n\t]/gu, (sign) => `\\u{${sign.codePointAt(0)?.toString(16)}}`);

/** Whether a text that scrolls was read: one that fits has no end to look for. */
function createReading() {
  // Moves only forward, from "fits" to "begun" to "done". Once read, a text stays read, even if
  // the user scrolls back up or the pane gets smaller.
  const [reading, setReading] = createSignal<"fits" | "begun" | "done">("fits");
  function look(pane: HTMLElement) {
    // Scroll positions can be fractions, so less than 2 pixels counts as the end: a text 1,000
    // high in a pane of 300, scrolled to 699, leaves 1 and is read.
    const isAtEnd = pane.scrollHeight - pane.clientHeight - pane.scrollTop < 2;
    if (!isAtEnd && reading() === "fits") setReading("begun");
    if (isAtEnd && reading() === "begun") setReading("done");
  }
  return {
    reading,
    watch(pane: HTMLElement) {
      // The observer also reports once when it starts, which gives the first look without any
      // scrolling, and again when the pane changes size.
      const observer = new ResizeObserver(() => look(pane));
      observer.observe(pane);
      onCleanup(() => observer.disconnect());
      pane.addEventListener("scroll", () => look(pane), { passive: true });
    },
  };
}

interface PermissionDockProps {
  /**
   * A missing `always` still offers to allow for good; only an empty list takes that button away.
   */
  request: PermissionRequest;
  responding: boolean;
  onDecide: (response: PermissionResponse) => void;
}

/** The agent may not do something by itself. What it wants to do is read to its end before it is allowed. */
export function SessionPermissionDock(props: PermissionDockProps) {
  const { t } = useLanguage();
  const id = createUniqueId();
  const description = () => {
    const key = `settings.permissions.tool.${props.request.permission}.description`;
    // A tool without a text of its own gets no description, and its patterns are still shown.
    return isText(key) ? t(key) : undefined;
  };
  // Belongs to this dock alone. Without patterns nothing is watched, so it stays at "fits" and
  // holds nothing.
  const { reading, watch } = createReading();
  const isHeld = () => props.responding || reading() === "begun";

  return (
    <RequestDock name="permission-dock" titleID={`${id}-title`} detailsID={`${id}-details`}>
      <h2 id={`${id}-title`}>
        <OutlineIcon name="triangle-alert" />
        {t("notification.permission.title")}
      </h2>
      <div id={`${id}-details`} data-slot="permission-details">
        <Show when={description()}>{(text) => <p>{text()}</p>}</Show>
        <Show when={props.request.patterns.length > 0}>
          <ul ref={watch} class="tolvo-scroll-fade">
            <For each={props.request.patterns}>
              {(pattern) => (
                <li>
                  <code>{seen(pattern)}</code>
                </li>
              )}
            </For>
          </ul>
        </Show>
        <Show when={props.request.always?.join("\n")}>
          {(patterns) => <p>{t("session.permission.always", { patterns: seen(patterns()) })}</p>}
        </Show>
        <Show when={reading() !== "fits"}>
          <p>{t("session.permission.readToEnd")}</p>
        </Show>
      </div>
      <footer>
        <TolvoButton
          variant="ghost"
          size="small"
          disabled={props.responding}
          onClick={() => props.onDecide("reject")}
        >
          {t("ui.permission.deny")}
        </TolvoButton>
        <Show when={props.request.always?.length !== 0}>
          <TolvoButton size="small" disabled={isHeld()} onClick={() => props.onDecide("always")}>
            {t("ui.permission.allowAlways")}
          </TolvoButton>
        </Show>
        <TolvoButton
          variant="primary"
          size="small"
          disabled={isHeld()}
          onClick={() => props.onDecide("once")}
        >
          {t("ui.permission.allowOnce")}
        </TolvoButton>
      </footer>
    </RequestDock>
  );
}
