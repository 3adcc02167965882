/*
 * Offers a search in the company register and hands on either the chosen result or the text that
 * was typed. The list asks the register at each change of the text and shows its matches
 * unfiltered. The trimmed text is kept besides, for the empty message and for the button that goes
 * on by hand.
 */
import { createSignal, onCleanup, Show } from "solid-js";
import { CompanyNumber } from "../../forms/company-search/company-number";
import {
  type CompanySearchResult,
  createDebouncedCompanySearch,
  LEAST_LETTERS,
} from "../../forms/company-search/search";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoDialogActions } from "../../kit/dialog/tolvo-dialog";
import { List } from "../../kit/list/list";
import { TolvoTag } from "../../kit/tag/tag";

/** Finds a company in the public register, or leaves it to the user to tell of it. */
export function SearchStep(props: {
  onChoose: (company: CompanySearchResult) => void;
  /** Gets what was looked for in vain. */
  onByHand: (searched: string) => void;
}) {
  // The search belongs to this step and is disposed of with it.
  const register = createDebouncedCompanySearch();
  onCleanup(register.dispose);
  // Set in `items` at each search, so it always holds the latest text.
  const [searched, setSearched] = createSignal("");

  return (
    <>
      <List<CompanySearchResult>
        class="add-company-results"
        search={{ placeholder: "SIREN ou nom d'entreprise...", autofocus: true }}
        items={(text: string) => {
          // Blanks around the text don't count as letters: "a " has length 1 when the empty
          // message is chosen. The register gets the text as typed.
          setSearched(text.trim());
          return register.search(text);
        }}
        key={({ siren }) => siren}
        // The register has matched them, also by a number, a town or a director.
        skipFilter={() => true}
        loadingMessage="Recherche..."
        emptyMessage={
          searched().length < LEAST_LETTERS ? "Saisir au moins 3 caractères" : register.noResult()
        }
        onSelect={(company) => {
          // The list may report a selection without an item; the step then stays where it is.
          if (company) props.onChoose(company);
        }}
      >
        {(company) => (
          <span class="add-company-result">
            <span>{company.denomination}</span>
            <TolvoTag>
              <CompanyNumber number={company.siren} />
            </TolvoTag>
            <Show when={company.adresse}>{(address) => <small>{address()}</small>}</Show>
          </span>
        )}
      </List>
      <TolvoDialogActions>
        <TolvoButton variant="secondary" onClick={() => props.onByHand(searched())}>
          Continuer sans préremplissage
        </TolvoButton>
      </TolvoDialogActions>
    </>
  );
}
