import { createSignal, createUniqueId, Match, onCleanup, Show, Switch } from "solid-js";
import { createStore } from "solid-js/store";
import { isSiren } from "../../../platform/accounting/records/check-digits";
import { todayIso } from "../../../platform/accounting/records/days";
import { CompanyNumber } from "../../forms/company-search/company-number";
import {
  codeOfLegalForm,
  computeTvaIntra,
  normalizeSiren,
  usualTaxes,
} from "../../forms/company-search/identity";
import {
  type CompanySearchResult,
  createDebouncedCompanySearch,
  LEAST_LETTERS,
} from "../../forms/company-search/search";
import { usePlatform } from "../../foundation/platform/context";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoDialog, TolvoDialogActions } from "../../kit/dialog/tolvo-dialog";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { List } from "../../kit/list/list";
import { TolvoTag } from "../../kit/tag/tag";
import { formatDisplay, parseDisplayDate } from "../../tables/date-field/days";
import { BackButton } from "../blocks/back-button";
import { type CompanyIdentity, CompanyInfoForm } from "../company/company-info-form";
import { type FiscalConfig, FiscalConfigForm } from "../company/fiscal-config-form";
import { createCompany } from "./create-company";
import { FormStep } from "./form-step";
import { PriorDeclarations } from "./prior-declarations";
import "./dialog.css";

type Step = "search" | "company" | "fiscal" | "prior_declarations";

const heads: Readonly<Record<Step, { title: string; description?: string; badge?: string }>> = {
  search: { title: "Nouvelle société", description: "Recherchez par SIREN ou nom d'entreprise" },
  company: {
    title: "Informations",
    description: "Vérifiez ou complétez les informations de la société",
    badge: "1/3",
  },
  fiscal: {
    title: "Paramètres fiscaux",
    description: "Renseignez les régimes utilisés pour créer le calendrier fiscal",
    badge: "2/3",
  },
  prior_declarations: { title: "Déclarations antérieures", badge: "3/3" },
};

const previousSteps: Partial<Record<Step, Step>> = { company: "search", fiscal: "company" };

const nobody: CompanyIdentity = {
  siren: "",
  name: "",
  address: "",
  legalForm: "",
  manager: "",
  capital: 0,
  registeredIn: "",
  creationDate: "",
};

/** Finds a company in the public register or takes it by hand, and makes its books. */
export default function DialogAddCompany(props: { onCreated: (siren: string) => void }) {
  const platform = usePlatform();
  const search = createDebouncedCompanySearch();
  onCleanup(search.dispose);

  const [searched, setSearched] = createSignal("");
  const [step, setStep] = createSignal<Step>("search");
  const [found, setFound] = createSignal<Partial<CompanySearchResult>>();
  const [identity, setIdentity] = createStore<CompanyIdentity>({ ...nobody });
  const [fiscal, setFiscal] = createStore<FiscalConfig>({
    regimeImposition: "IS",
    regimeFiscal: "RSI",
    categorieActivite: "BIC",
    caisseRetraite: "SSI",
    regimeTva: "MENSUEL",
    closingMonth: 12,
  });
  const [error, setError] = createSignal<{ text: string; field?: "siren" | "name" }>();
  const [creating, setCreating] = createSignal(false);
  const [workdir, setWorkdir] = createSignal<string>();

  const isManual = () => found() !== undefined && !found()?.siren;
  const tvaIntra = () => found()?.tvaIntra ?? computeTvaIntra(identity.siren);

  const registration: { registered?: string } = {};
  let making: Promise<unknown> | undefined;
  let former: string | null | undefined;
  let isDone = false;
  onCleanup(() => {
    if (making && !isDone) void goBack(making);
  });

  /**
   * Making a company stops the database of the one in use, which goes on when the user leaves, unless
   * the window has turned to another one meanwhile.
   */
  async function goBack(made: Promise<unknown>) {
    await made.catch(() => {});
    if (former && platform.dbReady() === false) await platform.bootDatabase(former).catch(() => {});
    // What was made stays: it can be opened and finished.
    if (registration.registered) announce("companies-changed");
  }

  function begin(company: Partial<CompanySearchResult>) {
    setFound(company);
    setIdentity({
      ...nobody,
      siren: company.siren ?? "",
      name: company.denomination ?? "",
      address: company.adresse ?? "",
      legalForm: company.formeJuridique ?? "",
      manager: company.nomGerant ?? "",
      creationDate: company.dateCreation ?? "",
    });
    setFiscal(usualTaxes(company.natureJuridiqueCode, company.activitePrincipale));
    go("company");
  }

  /** What was looked for in vain isn't typed again. */
  function beginByHand() {
    const text = searched();
    // Whoever went a step too far back, and looked for nobody else, finds what he entered.
    if (isManual() && !text) return go("company");
    begin({});
    setIdentity(/^[\d\s]+$/.test(text) ? { siren: text } : { name: text });
  }

  function go(next: Step) {
    setError(undefined);
    setStep(next);
  }

  function isCompanyValid(): boolean {
    const siren = normalizeSiren(identity.siren);
    if (!isSiren(siren)) {
      const text =
        siren.length === 9
          ? "Aucune société n’a ce SIREN\u00a0: vérifiez ses chiffres."
          : "SIREN invalide\u00a0: 9 chiffres attendus.";
      setError({ text, field: "siren" });
      return false;
    }
    if (!identity.name.trim()) {
      setError({ text: "Raison sociale requise.", field: "name" });
      return false;
    }
    const founded = parseDisplayDate(identity.creationDate);
    if (founded === undefined) {
      setError({ text: "Date de création illisible\u00a0: écrivez-la comme 31/12/2026." });
      return false;
    }
    // The register knows companies that begin later, and its day can't be changed here.
    if (isManual() && founded > todayIso()) {
      setError({ text: "La date de création est à venir\u00a0: vérifiez-la." });
      return false;
    }
    setIdentity({ siren, name: identity.name.trim() });
    return true;
  }

  async function create() {
    if (creating()) return;
    if (!isCompanyValid()) {
      setStep("company");
      return;
    }
    setError(undefined);
    setCreating(true);
    try {
      const company = {
        identity: { ...identity },
        facts: found() ?? {},
        tvaIntra: tvaIntra(),
        fiscal: { ...fiscal },
      };
      const make = async () => {
        if (former === undefined) former = await platform.getLastSessionSiren().catch(() => null);
        return createCompany(platform, company, registration);
      };
      const made = make();
      making = made;
      setWorkdir(await made);
      setStep("prior_declarations");
    } catch (failure) {
      const text = failure instanceof Error && failure.message;
      setError({ text: text || "Erreur lors de la création" });
    } finally {
      setCreating(false);
      next?.focus();
    }
  }

  const previous = (): Step | undefined => (creating() ? undefined : previousSteps[step()]);

  const form = createUniqueId();
  let next: HTMLButtonElement | undefined;
  /** Sends the step's form, unless it does something of its own. */
  const Next = (own: { label: string; disabled?: boolean; onClick?: () => void }) => (
    <TolvoDialogActions>
      <Show when={error()}>
        {(told) => (
          <p role="alert" class="tolvo-canon-alert add-company-error" data-tone="critical">
            <OutlineIcon name="circle-alert" />
            <span class="tolvo-canon-alert-title">Erreur</span>
            <span class="add-company-reason" title={told().text}>
              {told().text}
            </span>
          </p>
        )}
      </Show>
      <TolvoButton
        ref={next}
        type={own.onClick ? "button" : "submit"}
        form={form}
        variant="primary"
        size="large"
        disabled={own.disabled}
        onClick={own.onClick}
      >
        {own.label}
      </TolvoButton>
    </TolvoDialogActions>
  );

  return (
    <TolvoDialog
      lang="fr"
      title={heads[step()].title}
      description={heads[step()].description}
      variant="onboarding"
      dismissible={false}
      closesBeside={step() === "search"}
      leading={
        previous() && <BackButton label="Retour" onClick={() => go(previous() ?? "search")} />
      }
      action={<Show when={heads[step()].badge}>{(badge) => <TolvoTag>{badge()}</TolvoTag>}</Show>}
    >
      <Switch>
        <Match when={step() === "search"}>
          <List<CompanySearchResult>
            class="add-company-results"
            search={{ placeholder: "SIREN ou nom d'entreprise...", autofocus: true }}
            items={(text: string) => {
              setSearched(text.trim());
              return search.search(text);
            }}
            key={({ siren }) => siren}
            // The register has matched them, also by a number, a town or a director.
            skipFilter={() => true}
            loadingMessage="Recherche..."
            emptyMessage={
              searched().length < LEAST_LETTERS ? "Saisir au moins 3 caractères" : search.noResult()
            }
            onSelect={(company) => {
              if (company) begin(company);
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
            <TolvoButton variant="secondary" onClick={beginByHand}>
              Continuer sans préremplissage
            </TolvoButton>
          </TolvoDialogActions>
        </Match>
        <Match when={step() === "company"}>
          <FormStep
            form={form}
            isRefused={error() !== undefined}
            isEntered={Object.values(identity).some(Boolean)}
            onSubmit={() => {
              if (isCompanyValid()) go("fiscal");
            }}
          >
            <CompanyInfoForm
              value={identity}
              asksSiren={isManual()}
              facts={{
                siret: found()?.siret,
                tvaIntra: tvaIntra(),
                nafCode: found()?.activitePrincipale,
                dateCreation: found()?.dateCreation && formatDisplay(found()?.dateCreation ?? ""),
              }}
              invalid={error()?.field}
              onChange={(change) => {
                setError(undefined);
                setIdentity(change);
                if (change.legalForm) {
                  const code = codeOfLegalForm(change.legalForm);
                  setFiscal(usualTaxes(code, found()?.activitePrincipale));
                }
              }}
            />
          </FormStep>
          <Next label="Suivant" />
        </Match>
        <Match when={step() === "fiscal"}>
          <FormStep
            form={form}
            // Whoever leaves by now finds it in the new company.
            isEntered={!creating()}
            onSubmit={() => void create()}
          >
            <FiscalConfigForm
              value={fiscal}
              legalForm={identity.legalForm}
              disabled={creating()}
              onChange={setFiscal}
            />
          </FormStep>
          <Next label={creating() ? "Création..." : "Suivant"} disabled={creating()} />
        </Match>
        <Match when={step() === "prior_declarations" && workdir()}>
          {(directory) => (
            <>
              <PriorDeclarations directory={directory()} />
              <Next
                label="Terminer"
                onClick={() => {
                  isDone = true;
                  props.onCreated(identity.siren);
                }}
              />
            </>
          )}
        </Match>
      </Switch>
    </TolvoDialog>
  );
}
