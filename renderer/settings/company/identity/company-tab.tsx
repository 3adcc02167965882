/*
 * Shows the settings page of the window's current company and saves what is edited on it. The
 * company comes from the shared books, its entry from the platform's list of companies; without an
 * entry in that list the page stays empty. Identity and taxation are two kept records over the
 * same read, each with its own way of saving, and both must be settled before the window moves to
 * another company. Moving is done by announcing it, after which the siren derived from the books
 * decides what is shown. The sections that take a plain siren are keyed by it, so they are built
 * anew for each company and carry no state over.
 */
import { createResource, lazy, onCleanup, Show } from "solid-js";
import { createKeptRecord } from "../../../forms/kept-record";
import { SaveMark } from "../../../forms/save-mark";
import { usePlatform } from "../../../foundation/platform/context";
import { announce, listen } from "../../../foundation/window-events";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import { Select } from "../../../kit/select/select";
import { SettingsEmpty, SettingsHeader, SettingsPage, SettingsSection } from "../../blocks/blocks";
import { sirenOf, useCompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { type CompanyIdentity, CompanyInfoForm } from "../company-info-form";
import { PageOrPart } from "../record/list-tab";
import { createPart } from "../record/part";
import { WhenRead } from "../record/read-state";
import { Backups } from "./backups";
import { datedChanges, factsOf, fiscalConfigOf, identityArgs, identityOf } from "./books";
import { DeleteCompany } from "./delete-company";
import { EditSource } from "./edit-source";
import { EntriesExport } from "./entries-export";
import { FiscalSection, saveFiscalConfig } from "./fiscal-section";
import { isOtherCompany, OtherCompany } from "./other-company";
import { PiecesFolder } from "./pieces-folder";
import { SalesSources } from "./sales-sources";
import "./company-tab.css";

/**
 * Loaded when the dialog is first rendered, so the page itself doesn't wait for its code.
 */
const DialogAddCompany = lazy(() => import("../../add-company/dialog"));

/**
 * Changes nothing in this component: it just sends the window event, and the page follows once
 * books() yields another siren.
 */
const switchTo = (siren: string) =>
  announce("tolvo-work-session-switch", { mode: "company", siren });

/** Who the window's company is, how it is taxed, and what becomes of its data. */
export function SettingsCompany() {
  const platform = usePlatform();
  const dialog = useDialog();
  const books = useCompanyBooks();
  // A function and not a constant, so that each reader follows the window when its company
  // changes.
  const siren = () => sirenOf(books());

  const [registry, { refetch }] = createResource(() => platform.listCompanies(), {
    initialValue: [],
  });
  // Renaming, creating and deleting a company all announce this event, also from the other
  // components of this page. The cleanup drops the listener along with the page.
  onCleanup(listen("companies-changed", () => void refetch()));
  // Reading a failed resource throws, so an error counts as an empty list. latest keeps the former
  // list during a refetch, which spares the page from falling back to its loading state after each
  // rename.
  const companies = () => (registry.error ? [] : registry.latest);
  // Undefined while the list is loading or when the siren isn't in it; the page then shows its
  // fallback instead of the sections.
  const current = () => companies().find((company) => company.siren === siren());

  const reading = createCompanyRead(books, "company");
  const sources = createCompanyRead(books, "sales-sources");
  const part = createPart(books);
  // Undefined both before the read and for a company without a row. identityOf and factsOf accept
  // that and fill in empty values.
  const row = () => reading.value()?.companyRows[0];
  const identity = createKeptRecord({
    reading,
    id: () => "identity",
    // Undefined until the books are read, so that no form appears with blanks that aren't the
    // company's. Once they are read, a missing row still gives a record, with the name from the
    // list of companies.
    stored: () => reading.value() && identityOf(siren(), row(), current()?.name ?? undefined),
    // A company always has a name and a first day: emptied ones come back.
    tidy: (entered, stored) => ({
      ...entered,
      name: entered.name.trim() ? entered.name : stored.name,
      creationDate: entered.creationDate || stored.creationDate,
    }),
    async save({ siren, formSince }, changed, { mcpCall }) {
      // A new legal form takes its starting day from the full record, even if the day itself
      // wasn't changed. Other changes go out as they are, so that a day isn't sent without need.
      const dated = changed.legalForm ? { ...changed, formSince } : changed;
      const answer = await mcpCall("init_company", identityArgs({ ...dated, siren }));
      // The list is renamed only once the books have accepted the name; otherwise the two would
      // disagree. A failure to rename is swallowed, since the books are already saved and the
      // answer should say so.
      if (answer.status === "OK" && changed.name) {
        // The books hold the name; the list of companies follows them.
        await platform.setCompanyName(siren, changed.name.trim()).catch(() => {});
        announce("companies-changed");
      }
      // Returned whatever its status, so that the kept record learns of a refusal too.
      return answer;
    },
  });
  const fiscal = createKeptRecord({
    reading,
    id: () => "fiscal",
    // Without a fiscal row there is no record, whereas identity makes up an empty one.
    stored() {
      const settings = reading.value()?.fiscalRows[0];
      return settings && fiscalConfigOf(settings);
    },
    // The full config is needed beside the changes, because datedChanges takes from it the day
    // that belongs to a changed regime.
    save: (config, changed, company) => saveFiscalConfig(datedChanges(config, changed), company),
  });

  // Most changes go straight into the record. A legal form that isOtherCompany tells apart from
  // the present one is held back until the user says whether it means a new company or a
  // correction; closing the question leaves the record as it was.
  function changeIdentity(change: Partial<CompanyIdentity>) {
    const { legalForm } = change;
    if (!legalForm || !isOtherCompany(identity.value()?.legalForm ?? "", legalForm)) {
      return identity.type(change);
    }
    // Applies the legal form alone, with an empty starting day: a correction has no day on which
    // the form changed. As save sends formSince along with a new form, the empty day reaches the
    // books too.
    const correct = () => identity.choose({ legalForm, formSince: "" });
    void dialog.push(() => <OtherCompany create={create} correct={correct} />);
  }

  /** Leaving a company stops its database: what was just entered goes there first. */
  async function leaveFor(next: string) {
    // Both records settle side by side, and the switch is announced after the slower one. Should
    // either reject, the window stays with its company.
    await Promise.all([identity.settle(), fiscal.settle()]);
    switchTo(next);
  }

  // Serves both the button in the header and the answer "another company" in the question about
  // the legal form.
  function create() {
    dialog.show(() => (
      <DialogAddCompany
        onCreated={(created) => {
          dialog.close();
          // Comes before the switch, since current() can find the new company only in a list that
          // has been fetched again.
          announce("companies-changed");
          switchTo(created);
        }}
      />
    ));
  }

  return (
    <PageOrPart
      part={part}
      ids={sources.value()?.map(({ id }) => id) ?? []}
      record={(id) => <EditSource reading={sources} id={id()} onBack={part.showList} />}
    >
      <SettingsPage>
        <SettingsHeader
          title="Société"
          description="Société active, paramètres fiscaux, sauvegardes et exports."
          actions={
            <>
              <SaveMark of={[identity, fiscal]} />
              <Show when={companies().length > 1}>
                <Select
                  options={companies()}
                  current={current()}
                  value={(company) => company.siren}
                  label={(company) => company.name || company.siren}
                  variant="secondary"
                  size="small"
                  triggerVariant="settings"
                  triggerProps={{ "aria-label": "Société" }}
                  class="company-choice"
                  onSelect={(company) => {
                    // The select may report no company at all; the window then stays where it is.
                    if (company) void leaveFor(company.siren);
                  }}
                />
              </Show>
              <TolvoButton variant="secondary" onClick={create}>
                Nouvelle société
              </TolvoButton>
            </>
          }
        />
        <Show
          when={current()}
          fallback={
            <SettingsEmpty
              title={registry.loading ? "Chargement..." : "Aucune société sélectionnée."}
            />
          }
        >
          {(company) => (
            <>
              <WhenRead reading={reading}>
                {() => (
                  <>
                    <SettingsSection title="Informations">
                      <Show when={identity.value()}>
                        {(value) => (
                          <CompanyInfoForm
                            value={value()}
                            facts={factsOf(row())}
                            onChange={changeIdentity}
                            onSettled={identity.settle}
                          />
                        )}
                      </Show>
                    </SettingsSection>
                    <FiscalSection
                      books={books}
                      legalForm={identity.value()?.legalForm ?? ""}
                      record={fiscal}
                    />
                    <SalesSources reading={sources} onOpen={part.show} />
                  </>
                )}
              </WhenRead>
              <Show when={company().siren} keyed>
                {(siren) => (
                  <>
                    <PiecesFolder siren={siren} folder={company().pieces_folder} />
                    <EntriesExport siren={siren} books={books} />
                    <Backups siren={siren} />
                    <DeleteCompany siren={siren} />
                  </>
                )}
              </Show>
            </>
          )}
        </Show>
      </SettingsPage>
    </PageOrPart>
  );
}
