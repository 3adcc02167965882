/*
 * Assembles the views and reports that come with the application. The .mdx files are bundled as
 * raw text; view and report pick one by name, put shared badges, notices and SQL in place of its
 * "@" names, and read the title from the text unless one is given. Both lists are built as the
 * module loads, so a missing file or an unknown name fails the import.
 */
import ASSET_YEAR from "./asset-year.sql?raw";
import AWAITING from "./awaiting.sql?raw";
import * as badges from "./badges";
import FORM_NUMBER from "./form-number.sql?raw";
import HELD from "./held.sql?raw";
import * as notices from "./notices";
import type { FACTORY_FOLDER_ORDER, FactoryRow } from "./records";
import SANS_CLOTURE from "./sans-cloture.sql?raw";
import UNOPENED from "./unopened.sql?raw";

/**
 * Eager gives the texts themselves rather than functions that load them. Keys are relative paths,
 * such as "./views/tiers.mdx".
 */
const files = import.meta.glob<string>("./{views,reports}/*.mdx", {
  query: "?raw",
  import: "default",
  eager: true,
});
/**
 * Every export of the two modules can be named in a file. On equal names the later entry would
 * win.
 */
const shared: Readonly<Record<string, string>> = {
  ...badges,
  ...notices,
  ASSET_YEAR,
  AWAITING,
  FORM_NUMBER,
  HELD,
  SANS_CLOTURE,
  UNOPENED,
};

/** Files name what several of them hold by an "@" before its name; companies get the whole text. */
function contentOf(path: string): string {
  const text = files[`./${path}.mdx`];
  if (text === undefined) throw new Error(`There is no ${path}.mdx`);
  // A name is at least two characters, capitals and underscores only; a digit ends it. Inserted
  // text isn't searched again, so a shared part can't name another. A function as replacement
  // keeps any "$" of the SQL as it is.
  return text.replace(/@([A-Z][A-Z_]+)/g, (_, name: string) => {
    const part = shared[name];
    if (part === undefined) throw new Error(`${path}.mdx names ${name}, which nothing holds`);
    return part;
  });
}

/**
 * Only a title in double quotes on a line of its own is found; otherwise the title is empty.
 */
const titleOf = (content: string) => /^title: "(.*)"$/m.exec(content)?.[1] ?? "";

/**
 * The type of folder admits only names listed in FACTORY_FOLDER_ORDER.
 */
function view(
  name: string,
  folder: (typeof FACTORY_FOLDER_ORDER)[number],
  title?: string,
): FactoryRow {
  const content = contentOf(`views/${name}`);
  return { name, folder, title: title ?? titleOf(content), content };
}

/**
 * Reports have no folder.
 */
function report(name: string, title?: string): FactoryRow {
  const content = contentOf(`reports/${name}`);
  return { name, title: title ?? titleOf(content), content };
}

/**
 * A title given here changes only the row; the title line inside the content stays as the file has
 * it.
 */
export const FACTORY_VIEWS: readonly FactoryRow[] = [
  view("documents", "Pièces & Saisie", "Liste des documents"),
  view("tiers", "Pièces & Saisie"),
  view("balance", "Comptabilité"),
  view("grand-livre", "Comptabilité"),
  view("transactions", "Pièces & Saisie", "Transactions bancaires"),
  view("rapprochement-bancaire", "Pièces & Saisie"),
  view("journal", "Comptabilité"),
  view("brouillard-comptable", "Comptabilité"),
  view("engagements", "Pièces & Saisie"),
  view("immobilisations", "Pièces & Saisie"),
  view("od", "Pièces & Saisie"),
  view("factures", "Pièces & Saisie"),
  view("ik", "Pièces & Saisie"),
  view("formulaires", "Fiscal"),
  view("declarations", "Fiscal"),
  view("lettrage", "Comptabilité"),
  view("suivi-paiements", "Pilotage"),
  view("encours", "Pilotage"),
  view("balance-agee", "Pilotage"),
  view("rentabilite-marge", "Pilotage"),
  view("cash-runway", "Pilotage"),
  view("cash-a-encaisser-payer", "Pilotage"),
  view("prevision-impots-charges", "Pilotage"),
  view("tva", "Fiscal"),
  view("clients-risque-ca", "Pilotage"),
  view("depenses-fournisseurs", "Pilotage"),
  view("cockpit-cloture", "Comptabilité"),
  view("remuneration-dirigeant", "Pilotage"),
  view("is-resultat-fiscal", "Fiscal"),
  view("engagements-echeances", "Pilotage"),
  view("immos-amortissements-cloture", "Comptabilité"),
  view("plan-comptable", "Comptabilité"),
  view("sante-entreprise", "Pilotage"),
];

/**
 * The suffix is part of the name: "situation.template" reads "./reports/situation.template.mdx".
 */
export const FACTORY_REPORTS: readonly FactoryRow[] = [
  report("bilan-cr.template", "Bilan & Compte de résultat (template)"),
  report("situation.template", "Rapport de situation (template)"),
  report("liasse-rn.template"),
];
