/*
 * Chooses between a tab's content, its loading state and the reason why it can't be shown. Content
 * that has been read stays on screen when a later read fails, and the failure is then told by the
 * effect instead. Without content, the failure takes the page, with a button to try again.
 */
import { createEffect, type JSX, Match, Switch, untrack } from "solid-js";
import { tellFailure } from "../../../forms/failure";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { SettingsEmpty } from "../../blocks/blocks";
import type { CompanyReading } from "../../company-reads";

/** The content of a company's tab, or why there is none. */
export function WhenRead<Value>(props: {
  reading: CompanyReading<Value>;
  children: (value: () => Value) => JSX.Element;
}) {
  createEffect(() => {
    const failure = props.reading.failure();
    // Untracked, so that a new value alone doesn't tell the same failure twice.
    if (failure && untrack(() => props.reading.value())) tellFailure(failure, "Lecture impossible");
  });
  // The first match wins: the value stands before the failure so that a failed read doesn't hide
  // what is there. An empty array still counts as a value.
  return (
    <Switch fallback={<SettingsEmpty title="Chargement..." />}>
      <Match when={!props.reading.books()}>
        <SettingsEmpty title="Aucune société sélectionnée." />
      </Match>
      <Match when={props.reading.value()}>{(value) => props.children(value)}</Match>
      <Match when={props.reading.failure()}>
        {(failure) => (
          <div role="alert">
            <SettingsEmpty
              title="Lecture impossible"
              description={failure()}
              action={
                <TolvoButton variant="secondary" onClick={() => props.reading.retry()}>
                  Réessayer
                </TolvoButton>
              }
            />
          </div>
        )}
      </Match>
    </Switch>
  );
}
