/*
 * Draws the head of the workspace: a breadcrumb of one or two menus, then the badges and whatever
 * the caller puts inside. The first menu offers the summary and the returns, with their forms as
 * children; the second appears when the form on screen is not the return's own code, and offers
 * the forms beside it. Both report through the same select. No choice is kept here: a pick shows
 * once the caller passes a new shown.
 */
import { For, type ParentProps, Show } from "solid-js";
import { TolvoTag } from "../kit/tag/tag";
import { TolvoBreadcrumbMenuSegment } from "../kit/work-screen/breadcrumb-menu";
import {
  TolvoBreadcrumb,
  TolvoBreadcrumbSeparator,
  TolvoWorkHead,
} from "../kit/work-screen/work-screen";
import { getFiscalFormShortLabel } from "../state/suggestions/fiscal-forms";
import type { Badge } from "./badges";
import { type DeclarationRow, formsOf } from "./rows";

/**
 * Menu value for the entry that is no return; select turns it into undefined before the caller
 * hears of it.
 */
const SUMMARY = "";

interface WorkspaceHeadProps extends ParentProps {
  /** The returns that one can look at. */
  readonly returns: readonly DeclarationRow[];
  /** The one on screen, with its form; none for the summary. */
  readonly shown: { readonly row: DeclarationRow; readonly form: string | undefined } | undefined;
  readonly badges: readonly Badge[];
  /**
   * Receives the code of a return or of one of its forms, without saying which; the caller has to
   * look it up. Undefined asks for the summary.
   */
  readonly onSelect: (code: string | undefined) => void;
}

/** What the forms of an annual return are about: their codes say nothing to most people. */
const subjects: Readonly<Record<string, string>> = {
  "2050": "Bilan, actif",
  "2051": "Bilan, passif",
  "2052": "Résultat",
  "2053": "Résultat, suite",
  "2058A": "Résultat fiscal",
  "2033A": "Bilan",
  "2033B": "Résultat",
  "2033C": "Immobilisations",
  "2033D": "Provisions et déficits",
  "2033E": "Valeur ajoutée",
  "2033F": "Capital",
  "2033G": "Filiales",
};

/**
 * 2051 becomes "Bilan, passif (2051)"; a code without a subject gets its short label instead.
 */
const formOption = (code: string) => ({
  value: code,
  label: subjects[code] ? `${subjects[code]} (${code})` : getFiscalFormShortLabel(code),
});

/** An annual return consists of several forms; others are their only form. */
const partsOf = (row: DeclarationRow) =>
  formsOf(row).includes(row.code) ? [] : formsOf(row).map(formOption);

/** Where one is among the returns, and how it stands with what is shown. */
export function WorkspaceHead(props: WorkspaceHeadProps) {
  const select = (value: string) => props.onSelect(value === SUMMARY ? undefined : value);
  // The form on screen when it is one part of a return, which adds the second menu and makes the
  // first an ancestor. A return 2065 showing form 2050 gives 2050; a CA3 showing CA3 gives
  // undefined.
  const part = () => {
    const { shown } = props;
    // With nothing shown both sides are undefined, hence equal, and the result is undefined as
    // well.
    return shown?.form !== shown?.row.code ? shown?.form : undefined;
  };
  return (
    <TolvoWorkHead>
      <TolvoBreadcrumb>
        <TolvoBreadcrumbMenuSegment
          variant={part() ? "ancestor" : "leaf"}
          value={props.shown?.row.code ?? SUMMARY}
          activeValues={[part() ?? SUMMARY].filter(Boolean)}
          label={props.shown?.row.label ?? "Synthèse"}
          options={[
            { value: SUMMARY, label: "Synthèse" },
            ...props.returns.map((row) => ({
              value: row.code,
              label: row.label,
              children: partsOf(row),
            })),
          ]}
          onSelect={select}
        />
        <Show when={part()}>
          {(form) => (
            <>
              <TolvoBreadcrumbSeparator />
              <TolvoBreadcrumbMenuSegment
                variant="leaf"
                value={form()}
                label={getFiscalFormShortLabel(form())}
                options={props.shown ? partsOf(props.shown.row) : []}
                onSelect={select}
              />
            </>
          )}
        </Show>
      </TolvoBreadcrumb>
      <For each={props.badges}>
        {({ label, tone }) => (
          <TolvoTag variant={tone} data-plain={tone ? undefined : "true"}>
            {label}
          </TolvoTag>
        )}
      </For>
      {props.children}
    </TolvoWorkHead>
  );
}
