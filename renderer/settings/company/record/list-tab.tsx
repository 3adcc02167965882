import { For, type JSX, Match, type ParentProps, Show, Switch } from "solid-js";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { SettingsEmpty, SettingsHeader, SettingsPage, SettingsSection } from "../../blocks/blocks";
import type { CompanyReading } from "./company-read";
import type { Part } from "./part";
import { WhenRead } from "./read-state";

/** A tab with a list, which gives way to the form of a new record or to one of the records. */
export function ListTab(
  props: ParentProps<{
    title: string;
    description: string;
    reading: CompanyReading;
    part: Part;
    /** Of all records. One that is gone leads back to the list. */
    ids: readonly string[];
    addLabel: string;
    /** Nothing can be added for now. */
    busy?: boolean;
    newRecord: () => JSX.Element;
    record: (id: () => string) => JSX.Element;
  }>,
) {
  const shown = () => props.ids.find((id) => id === props.part.id());
  return (
    <Switch
      fallback={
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
      }
    >
      <Match when={props.part.isNew()}>{props.newRecord()}</Match>
      <Match when={shown()}>{props.record}</Match>
    </Switch>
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
