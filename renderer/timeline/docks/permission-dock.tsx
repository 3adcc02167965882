import { createUniqueId, For, onMount, Show } from "solid-js";
import type { PermissionRequest } from "../../../platform/agent-server/client";
import { useLanguage } from "../../foundation/language/context";
import { appDictEn } from "../../i18n/en";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { PermissionResponse } from "./composer-state";
import { takeFreeFocus } from "./focus";
import "./request-docks.css";
import "./permission-dock.css";

/** The agent can ask for tools that the page has no words for. */
const isText = (key: string): key is keyof typeof appDictEn => Object.hasOwn(appDictEn, key);

interface PermissionDockProps {
  request: PermissionRequest;
  responding: boolean;
  onDecide: (response: PermissionResponse) => void;
}

/** The agent may not do something by itself. */
export function SessionPermissionDock(props: PermissionDockProps) {
  const { t } = useLanguage();
  const id = createUniqueId();
  const description = () => {
    const key = `settings.permissions.tool.${props.request.permission}.description`;
    return isText(key) ? t(key) : undefined;
  };
  let dock: HTMLElement | undefined;
  // Not a button: a key meant for the prompt must decide nothing.
  onMount(() => takeFreeFocus(() => dock));

  return (
    <section
      ref={dock}
      class="tolvo-canon-question"
      data-component="permission-dock"
      tabIndex={-1}
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-details`}
    >
      <h2 id={`${id}-title`}>
        <OutlineIcon name="triangle-alert" />
        {t("notification.permission.title")}
      </h2>
      <div id={`${id}-details`} data-slot="permission-details">
        <Show when={description()}>{(text) => <p>{text()}</p>}</Show>
        <Show when={props.request.patterns.length > 0}>
          <ul>
            <For each={props.request.patterns}>
              {(pattern) => (
                <li>
                  <code>{pattern}</code>
                </li>
              )}
            </For>
          </ul>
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
        <TolvoButton
          size="small"
          disabled={props.responding}
          onClick={() => props.onDecide("always")}
        >
          {t("ui.permission.allowAlways")}
        </TolvoButton>
        <TolvoButton
          variant="primary"
          size="small"
          disabled={props.responding}
          onClick={() => props.onDecide("once")}
        >
          {t("ui.permission.allowOnce")}
        </TolvoButton>
      </footer>
    </section>
  );
}
