/*
 * Draws a line of text saying which scope the rows are limited to, with a button to widen it where
 * allowed. Each banner enters its scope in the shared registry under its own id, then asks the
 * registry whether it is the one to show it.
 */
import { createComputed, createUniqueId, onCleanup, Show } from "solid-js";
import { joined } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { formatDisplay } from "../../tables/date-field/days";
import { useOptionalSourceScope } from "./contexts";
import type { MdxScopeInfo } from "./scope-registry";
import { WorkedExercise } from "./worked-exercise";
import "./scope-banner.css";

/** Tells what the rows below are limited to, once for all sources that share it. */
export function ScopeBanner(props: {
  readonly scope: MdxScopeInfo | undefined;
  readonly canShowAll?: boolean;
}) {
  const registry = useOptionalSourceScope();
  const owner = createUniqueId();
  // A computed runs at once, ahead of the markup below, so the scope is registered before shown()
  // first asks about it. It runs again when the scope changes.
  createComputed(() => registry?.setSourceScope(owner, props.scope));
  onCleanup(() => registry?.removeSourceScope(owner));
  // Without a registry there is nobody to share with, so the banner shows its own scope.
  const shown = () => (registry && !registry.tellsSourceScope(owner) ? undefined : props.scope);
  return (
    <Show when={shown()}>
      {(scope) => (
        <p data-component="scope-banner">
          <OutlineIcon name="circle-dot" size={14} />
          <strong>
            {scope().kind === "agent-snapshot"
              ? "Instantané — données reçues par l'agent lors de cette recherche"
              : "Scope"}
          </strong>
          <span>
            {textOf(scope())}
            <Show when={props.canShowAll}>
              {" · "}
              <button
                type="button"
                onClick={() => announce("tolvo-work-scope-switch", { kind: "global" })}
              >
                passer en contexte de travail global pour tout afficher
              </button>
            </Show>
            <WorkedExercise scope={scope()} />
          </span>
        </p>
      )}
    </Show>
  );
}

/**
 * Dates appear only as a pair: a scope with a start but no end gives neither.
 */
const textOf = ({ label, dateFrom, dateTo, fallbackFromLabel }: MdxScopeInfo) =>
  joined(
    label,
    dateFrom && dateTo && `${formatDisplay(dateFrom)} → ${formatDisplay(dateTo)}`,
    fallbackFromLabel && `au lieu de «\u00a0${fallbackFromLabel}\u00a0»`,
  );
