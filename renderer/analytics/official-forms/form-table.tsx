/*
 * Draws an official form from the source around it, with a toolbar to search and to hide empty
 * lines. Data runs through a chain of memos: the source's cells are grouped into a form, options
 * and search reduce it to blocks, and these become the panels that are drawn. A change of the
 * search or of the display choice starts below the grouping, so the form itself isn't built again.
 * Footnotes reach the labels through a context, because labels must know which notes are on show.
 */
import { createMemo, createSignal, createUniqueId, For, type ParentProps, Show } from "solid-js";
import { createStore } from "solid-js/store";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { isSame } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { useSource } from "../sources/contexts";
import { SourceContent } from "../sources/source-content";
import { toFormBlocks } from "./blocks";
import { FootnotesCtx } from "./form-label";
import { applyFormOptions, type FormAttributes, formOptions } from "./form-options";
import { FormPanelTable } from "./form-panel";
import { groupFormRows } from "./form-rows";
import { toPanels } from "./panels";
import { countLines, findBlocks, footnotesIn } from "./visible-blocks";
import "./form-table.css";

/**
 * Children are drawn at the end of the toolbar, which appears for their sake even when search and
 * toggle are both off.
 */
interface FormTableProps extends ParentProps<FormAttributes> {
  /** "false" leaves the search out. */
  readonly search?: string | undefined;
  /** False leaves it to `hideEmpty` alone whether empty lines are shown. */
  readonly hideEmptyToggle?: boolean | undefined;
}

/** An official form as it is printed, from the cells of the source around it. */
export function MdxFormTable(props: FormTableProps) {
  const source = useSource();
  const id = createUniqueId();
  // Belongs to this one table and is gone when it is removed, unlike the stored choice below.
  const [search, setSearch] = createSignal("");
  // One choice for all forms.
  const [display, setDisplay] = persisted(
    Persist.global("tolvo.form-table.display.v1"),
    createStore<{ hideEmpty: boolean | null }>({ hideEmpty: null }),
  );
  const hasToggle = () => props.hideEmptyToggle !== false;
  // The reader's choice goes before the attribute, and null means that none was made. So a stored
  // false shows empty lines even where hideEmpty is given. Without the toggle the stored choice is
  // ignored, since the reader couldn't change it here.
  const options = createMemo(() => {
    const given = formOptions(props);
    const chosen = hasToggle() ? display.hideEmpty : null;
    return { ...given, hidesEmpty: chosen ?? given.hidesEmpty };
  });

  // Most changes of the books don't touch this form: it isn't drawn again then.
  const cells = createMemo(() => [source.columns(), source.rows()] as const, undefined, {
    equals: isSame,
  });
  const form = createMemo(() => groupFormRows(...cells()));
  // Takes hidesEmpty as an argument so that the same form can also be laid out with its empty
  // lines, whatever the options say.
  const blocksOf = (hidesEmpty: boolean) =>
    toFormBlocks(applyFormOptions(form(), { ...options(), hidesEmpty }).rows);
  // Hiding comes before searching: an empty line that is hidden can't be found.
  const blocks = createMemo(() => findBlocks(blocksOf(options().hidesEmpty), search()));
  // Neither hiding nor the search applies here, so this set holds the footnotes that the form has
  // in full.
  const allFootnotes = createMemo(() => footnotesIn(blocksOf(false)));
  const footnotes = createMemo(() => {
    const shown = footnotesIn(blocks());
    // A number is hidden when the form has the footnote but the current blocks don't. A mark whose
    // footnote is nowhere in the form isn't in this set, so labels keep it.
    return {
      shown,
      hidden: new Set([...allFootnotes()].filter((number) => !shown.has(number))),
      // The id of this table goes first, so that footnote 1 of two forms on one page gets two
      // different anchors.
      anchorOf: (number: string) => `${id}-renvoi-${number}`,
    };
  });
  const panels = createMemo(() => toPanels(blocks()));
  // Counts what is left after hiding and searching, not the lines of the whole form.
  const count = createMemo(() => countLines(blocks()));

  // Compared with the text "false": an absent attribute leaves the search on.
  const showsSearch = () => props.search !== "false";
  const isSearching = () => search().trim() !== "";
  // Shown when no panel is left, from the nearest cause to the furthest. A search explains it
  // first; rows that exist but aren't drawn mean no data; without rows it depends on whether a
  // form has been chosen.
  const message = () => {
    if (isSearching()) return "Aucun résultat";
    if (source.rows().length > 0) return "Aucune donnée";
    return source.filters().form_code
      ? "Ce formulaire n’est pas préparé ici\u00a0: remplissez-le sur le site de dépôt."
      : "Sélectionnez un formulaire ci-dessus";
  };

  return (
    <div class="form-table" data-form-table-root lang="fr">
      <SourceContent source={source}>
        <Show when={showsSearch() || hasToggle() || props.children}>
          <div class="form-table-toolbar">
            <Show when={showsSearch()}>
              <OutlineIcon name="search" />
              <input
                type="search"
                placeholder="Rechercher..."
                aria-label="Rechercher..."
                value={search()}
                onInput={(event) => setSearch(event.currentTarget.value)}
              />
            </Show>
            <output>
              {count()} ligne{count() === 1 ? "" : "s"}
            </output>
            <Show when={isSearching()}>
              <TolvoButton variant="ghost" size="small" onClick={() => setSearch("")}>
                Réinitialiser
              </TolvoButton>
            </Show>
            <Show when={hasToggle()}>
              <TolvoButton
                variant="ghost"
                size="small"
                onClick={() => setDisplay("hideEmpty", !options().hidesEmpty)}
              >
                {options().hidesEmpty ? "Afficher les lignes vides" : "Masquer les lignes vides"}
              </TolvoButton>
            </Show>
            {props.children}
          </div>
        </Show>
        <Show
          when={panels().length > 0}
          fallback={
            <p class="form-table-message" role="status">
              {message()}
            </p>
          }
        >
          <div class="form-table-scroll tolvo-scroll-fade">
            <FootnotesCtx.Provider value={footnotes}>
              <For each={panels()}>
                {(panel) => (
                  <FormPanelTable
                    panel={panel}
                    showsBoxes={options().showsBoxes}
                    hasAmounts={form().hasAmounts}
                  />
                )}
              </For>
            </FootnotesCtx.Provider>
          </div>
        </Show>
      </SourceContent>
    </div>
  );
}
