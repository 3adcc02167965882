/*
 * Lets the user look up a company by typing and hands the picked one to the caller. Text typed on
 * the trigger button or in the input goes through `search`, which keeps the text, the results and
 * a request counter in step. The popover reads those signals to show a hint, a waiting text, the
 * empty-result text or the list. A click or Enter ends in `choose`, which closes the popover and
 * so resets the search before the caller is told.
 */
import { createSignal, createUniqueId, For, Match, onCleanup, Show, Switch } from "solid-js";
import { Icon } from "../../kit/icons/icon";
import { Popover } from "../../kit/popover/popover";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import { isLetter } from "../../kit/typed-word";
import {
  type CompanySearchResult,
  createDebouncedCompanySearch,
  LEAST_LETTERS,
} from "../company-search/search";
import "./company-selector.css";

/** Finds a company in the public register, to fill a form with what is known of it. */
export function CompanySelector(props: {
  readonly onSelect: (company: CompanySearchResult) => void;
  readonly search?: ((text: string) => Promise<CompanySearchResult[]>) | undefined;
}) {
  const titleId = createUniqueId();
  // Made even when `props.search` is given, because the text for an empty result comes from it.
  const own = createDebouncedCompanySearch();
  onCleanup(() => own.dispose());
  const [isOpen, setOpen] = createSignal(false);
  const [text, setText] = createSignal("");
  const [found, setFound] = createSignal<readonly CompanySearchResult[]>();
  const [chosen, setChosen] = createSignal<CompanySearchResult>();
  // Number of the newest request. An answer that carries an older number is dropped, so a slow
  // reply for "dup" can't overwrite the one for "dupont".
  let latest = 0;

  async function search(typed: string) {
    setText(typed);
    setFound(undefined);
    // Counted before the length check, so that shortening or clearing the text also makes a
    // running request stale.
    const request = ++latest;
    if (typed.trim().length < LEAST_LETTERS) return;
    // A failed search counts as an empty one: the user sees the empty-result text instead of an
    // endless "Recherche...".
    const results = await (props.search ?? own.search)(typed.trim()).catch(() => []);
    if (request === latest) setFound(results);
  }
  function open(next: boolean) {
    setOpen(next);
    // Closing by any way clears the text and the results, so the next opening starts empty. The
    // chosen company stays on the trigger.
    if (!next) void search("");
  }
  /** It looks like a field: what is typed on it begins the search, until that has the focus. */
  function typeOn(event: KeyboardEvent) {
    // A space on an empty search is left to the button, which it presses as usual; after other
    // letters it belongs to the text.
    if (!isLetter(event) || (event.key === " " && !text())) return;
    event.preventDefault();
    event.stopPropagation();
    setOpen(true);
    void search(text() + event.key);
  }
  function choose(company: CompanySearchResult) {
    setChosen(company);
    open(false);
    props.onSelect(company);
  }
  return (
    <SettingsRow
      title="Recherche entreprise"
      titleId={titleId}
      description="Sélectionner un résultat API pour pré-remplir le tiers"
    >
      <Popover
        open={isOpen()}
        onOpenChange={open}
        placement="bottom-start"
        class="company-selector"
        triggerAs="button"
        triggerProps={{
          type: "button",
          class: "tolvo-canon-select company-selector-trigger",
          "aria-labelledby": titleId,
          onKeyDown: typeOn,
        }}
        trigger={
          <>
            <Show when={chosen()} fallback={<span>SIREN ou nom d'entreprise...</span>}>
              {(company) => <Company company={company()} />}
            </Show>
            <Icon name="chevron-down" size="small" />
          </>
        }
      >
        <div class="tolvo-canon-search">
          <input
            autofocus
            aria-label="SIREN ou nom d'entreprise"
            placeholder="SIREN ou nom d'entreprise..."
            value={text()}
            onInput={({ currentTarget }) => void search(currentTarget.value)}
            onKeyDown={(event) => {
              // Enter takes the first result. While none is there, the key keeps its usual effect.
              const [first] = found() ?? [];
              if (event.key !== "Enter" || !first) return;
              event.preventDefault();
              choose(first);
            }}
          />
        </div>
        <div class="company-selector-results" role="status">
          <Switch>
            <Match when={text().trim().length < LEAST_LETTERS}>Saisir au moins 3 caractères</Match>
            <Match when={!found()}>Recherche...</Match>
            <Match when={found()?.length === 0}>{own.noResult()}</Match>
          </Switch>
        </div>
        <For each={found()}>
          {(company) => (
            <button type="button" class="company-selector-option" onClick={() => choose(company)}>
              <Company company={company} />
              <small>{company.adresse}</small>
            </button>
          )}
        </For>
      </Popover>
    </SettingsRow>
  );
}

const Company = (props: { readonly company: CompanySearchResult }) => (
  <span class="company-selector-name">
    {props.company.denomination} <small>{props.company.siren}</small>
  </span>
);
