import {
  createEffect,
  createMemo,
  For,
  type JSX,
  Match,
  on,
  type ParentProps,
  Show,
  Switch,
} from "solid-js";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { firstFocusable } from "../../../kit/focusable";
import { SettingsEmpty, SettingsHeader, SettingsPage, SettingsSection } from "../../blocks/blocks";
import type { CompanyReading } from "../../company-reads";
import type { Part } from "./part";
import { WhenRead } from "./read-state";
import "./list-tab.css";

interface PartsProps {
  part: Part;
  /** Of all records. One that is gone leads back to the list. */
  ids: readonly string[];
  newRecord?: () => JSX.Element;
  record: (id: () => string) => JSX.Element;
}

/** A page with a list, which gives way to the form of a new record or to one of the records. */
export function PageOrPart(props: ParentProps<PartsProps>) {
  const shown = createMemo(() => props.ids.find((id) => id === props.part.id()));
  /** A field saves its text as it goes with its screen: that is still the record's own. */
  const open = createMemo<string>((before) => shown() ?? before, "");
  let host!: HTMLDivElement;

  /** The keyboard follows: to the first field, the way back, or the row that was left. */
  createEffect(
    on(
      [props.part.isNew, shown],
      ([isNew], before) => {
        // Who came back by the tab itself goes on from there.
        if (document.activeElement?.matches("[role=tab]")) return;
        const left = before?.[1];
        const control = isNew
          ? firstFocusable(host.querySelector(".tolvo-settings-section") ?? undefined)
          : host.querySelector<HTMLElement>(`[data-record="${left}"]`);
        (control ?? firstFocusable(host))?.focus();
      },
      { defer: true },
    ),
  );

  return (
    <div
      class="list-tab"
      ref={(element) => {
        host = element;
      }}
    >
      <Switch fallback={props.children}>
        <Match when={props.newRecord && props.part.isNew()}>{props.newRecord?.()}</Match>
        <Match when={shown()}>{props.record(open)}</Match>
      </Switch>
    </div>
  );
}

/** A tab that is one list. */
export function ListTab(
  props: ParentProps<
    Required<PartsProps> & {
      title: string;
      description: string;
      reading: CompanyReading;
      addLabel: string;
      /** Nothing can be added for now. */
      busy?: boolean;
    }
  >,
) {
  return (
    <PageOrPart part={props.part} ids={props.ids} newRecord={props.newRecord} record={props.record}>
      <SettingsPage>
        <SettingsHeader
          title={props.title}
          description={props.description}
          actions={
            <TolvoButton disabled={props.busy} onClick={props.part.showNew}>
              {props.addLabel}
            </TolvoButton>
          }
        />
        <WhenRead reading={props.reading}>{() => props.children}</WhenRead>
      </SettingsPage>
    </PageOrPart>
  );
}

/** By id: a row outlives the reading that it was made of. */
export function ListRows(props: {
  ids: readonly string[];
  empty: string;
  children: (id: string) => JSX.Element;
}) {
  return (
    <Show when={props.ids.length > 0} fallback={<SettingsEmpty title={props.empty} />}>
      <SettingsSection>
        <For each={props.ids}>{props.children}</For>
      </SettingsSection>
    </Show>
  );
}
