/*
 * Leads through four steps, from finding a company to its earlier declarations, and makes the
 * books between the second form and the last step. A found company or a text typed by hand fills
 * the identity and tax stores, which the two forms then edit. Submitting the taxes checks the
 * identity again, hands copies to the making and keeps the folder it gives, which the last step
 * needs. One error signal serves the forms and the making, and is shown beside the button.
 */
import { createSignal, createUniqueId, Match, Show, Switch } from "solid-js";
import { createStore } from "solid-js/store";
import {
  computeTvaIntra,
  normalizeSiren,
  taxesTurnedBy,
  usualTaxes,
} from "../../forms/company-search/identity";
import type { CompanySearchResult } from "../../forms/company-search/search";
import { keepEntered } from "../../forms/keep-entered";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoDialog, TolvoDialogActions } from "../../kit/dialog/tolvo-dialog";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { TolvoTag } from "../../kit/tag/tag";
import { createUnsavedCompany } from "../../state/unsaved-work";
import { formatDisplay } from "../../tables/date-field/days";
import { BackButton } from "../blocks/back-button";
import { type CompanyIdentity, CompanyInfoForm } from "../company/company-info-form";
import { type FiscalConfig, FiscalConfigForm } from "../company/fiscal-config-form";
import { type Fault, faultOf } from "./fault";
import { FormStep } from "./form-step";
import { createMaking } from "./making";
import { PriorDeclarations } from "./prior-declarations";
import { SearchStep } from "./search-step";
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

/**
 * The last step has no entry, so there is no way back once the books are made.
 */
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
  const making = createMaking();
  const [step, setStep] = createSignal<Step>("search");
  const [found, setFound] = createSignal<Partial<CompanySearchResult>>();
  // A copy, since a store writes into the object it is given, and nobody must stay blank for the
  // next company.
  const [identity, setIdentity] = createStore<CompanyIdentity>({ ...nobody });
  // Placeholders until begin or a resumed entry sets the taxes, which happens before the fiscal
  // step can show.
  const [fiscal, setFiscal] = createStore<FiscalConfig>({
    regimeImposition: "IS",
    regimeFiscal: "RSI",
    categorieActivite: "BIC",
    caisseRetraite: "SSI",
    regimeTva: "MENSUEL",
    closingMonth: 12,
  });
  const [error, setError] = createSignal<Fault>();
  const [creating, setCreating] = createSignal(false);
  const [workdir, setWorkdir] = createSignal<string>();

  keepEntered(createUnsavedCompany(), "company", {
    left() {
      // Nothing is kept at the search step, nor once the making has begun: resuming it would offer
      // a company for entry that may already exist.
      if (step() === "search" || creating() || workdir()) return undefined;
      return { step: step(), found: found(), identity: { ...identity }, fiscal: { ...fiscal } };
    },
    resume(left) {
      setFound(left.found);
      setIdentity(left.identity);
      setFiscal(left.fiscal);
      // The step comes last, so that its form is first drawn with the resumed values in place.
      setStep(left.step);
    },
  });

  // An empty object stands for entry by hand, undefined for no choice yet. A found company without
  // a SIREN counts as entry by hand too, so that the form asks for it.
  const isManual = () => found() !== undefined && !found()?.siren;
  // The register's number goes first; otherwise it is computed anew as the SIREN is typed.
  const tvaIntra = () => found()?.tvaIntra ?? computeTvaIntra(identity.siren);

  function begin(company: Partial<CompanySearchResult>) {
    setFound(company);
    // Setting a store merges, so the blank identity is spread in first. Without it, capital and
    // registeredIn would remain from a company chosen earlier.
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
  function beginByHand(text: string) {
    // Whoever went a step too far back, and looked for nobody else, finds what he entered.
    if (isManual() && !text) return go("company");
    begin({});
    // Digits and spaces are taken for a SIREN, so "443 061 841" fills that field and "Ga" the
    // name. An empty text doesn't match and leaves the name blank.
    setIdentity(/^[\d\s]+$/.test(text) ? { siren: text } : { name: text });
  }

  function go(next: Step) {
    // A message belongs to the step it arose in, and would otherwise be read as a fault of the
    // next one.
    setError(undefined);
    setStep(next);
  }

  function isCompanyValid(): boolean {
    const fault = faultOf(identity, isManual());
    setError(fault);
    if (!fault) {
      // The cleaned values go back into the store, so the form, the making and onCreated all work
      // with the same SIREN and name.
      setIdentity({ siren: normalizeSiren(identity.siren), name: identity.name.trim() });
    }
    return !fault;
  }

  async function create() {
    if (creating()) return;
    // Checked again, because a resumed entry can open at the fiscal step without passing the
    // company form.
    if (!isCompanyValid()) {
      // Not through go, which would clear the fault that was just found.
      setStep("company");
      return;
    }
    setCreating(true);
    try {
      // Plain copies, so that what is made can't change with the stores while it is under way.
      const company = {
        identity: { ...identity },
        facts: found() ?? {},
        tvaIntra: tvaIntra(),
        fiscal: { ...fiscal },
      };
      // Set before the step, since the last step shows only with a folder; the other way round, no
      // step would match for a moment.
      setWorkdir(await making.make(company));
      setStep("prior_declarations");
    } catch (failure) {
      // Becomes false for something thrown that isn't an Error and "" for an empty message; both
      // fall back to the general text.
      const text = failure instanceof Error && failure.message;
      setError({ text: text || "Erreur lors de la création" });
    } finally {
      setCreating(false);
      // After a success the step has already been redrawn, so this is the "Terminer" button; after
      // a failure it is "Suivant" again. It comes after setCreating(false), as a disabled button
      // takes no focus.
      next?.focus();
    }
  }

  // While the books are made there is no way back, since the identity is already on its way to the
  // registry.
  const previous = (): Step | undefined => (creating() ? undefined : previousSteps[step()]);

  // The button is drawn outside the form and submits it through this id.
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
          <SearchStep onChoose={begin} onByHand={beginByHand} />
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
                if (change.legalForm) {
                  // Read before setIdentity below overwrites it, because the taxes are turned from
                  // the former legal form to the new one. What taxesTurnedBy leaves out stays as
                  // chosen, such as a quarterly TVA.
                  const { legalForm } = identity;
                  const activity = found()?.activitePrincipale;
                  setFiscal(taxesTurnedBy(legalForm, change.legalForm, activity));
                }
                setIdentity(change);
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
                  // The making is finished before the parent hears of the company.
                  making.finish();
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
