/*
 * Shows charts, a pivot table, a timeline and a progress bar side by side on fixed bookkeeping
 * samples. Each sample is a plain object of column names and rows. Example turns it into a table
 * with tableOf and gives it to MdxStaticSource, and the chart sits inside that source instead of
 * taking the data itself. Charts that are told their columns name them by exact header text, so
 * renaming a header here means changing the attribute too.
 */
import type { ParentProps } from "solid-js";
import {
  MdxBarChart,
  MdxLineChart,
  MdxPieChart,
  MdxWaterfallChart,
} from "../../analytics/charts/charts";
import { MdxPivotTable } from "../../analytics/charts/pivot-table";
import { MdxProgress } from "../../analytics/charts/progress";
import { MdxTimeline } from "../../analytics/charts/timeline";
import { MdxStaticSource } from "../../analytics/sources/source";
import { tableOf } from "../../analytics/sources/source-table";
import type { Section } from "../section";
import "./charts.css";

/**
 * The net column is written out, not computed, so keep it equal to collected minus deductible:
 * 2374 - 1496 = 878 in May.
 */
const months = {
  columns: ["mois", "TVA collectée", "TVA déductible", "TVA nette"],
  rows: [
    ["2026-05", 2374, 1496, 878],
    ["2026-06", 2447, 1510, 937],
    ["2026-07", 2604, 1621, 983],
    ["2026-08", 2285, 1380, 905],
    ["2026-09", 2361, 1406, 955],
    ["2026-10", 2978, 1798, 1180],
    ["2026-11", 2171, 1246, 925],
  ],
};
/**
 * The month comes from the position in the list: index 0 gives 2026-01 and index 7 gives 2026-08,
 * which holds the loss of -2480 named in the example’s title. Inserting a value shifts all later
 * months.
 */
const result = {
  columns: ["mois", "Résultat"],
  rows: [420, 760, 2300, 3100, 3050, 3400, 4100, -2480, 2900, 8700, 11_080].map((value, index) => [
    `2026-${String(index + 1).padStart(2, "0")}`,
    value,
  ]),
};
const costs = {
  columns: ["categorie", "montant"],
  rows: [
    ["Charges personnel", 178_470],
    ["Achats", 161_650],
    ["Services ext.", 46_120],
    ["Autres services", 26_900],
    ["Amortissements", 17_240],
    ["Charges fin.", 8736],
    ["Impôts & taxes", 6980],
    ["Autres charges", 3100],
  ],
};
/**
 * Signed changes rather than running totals. They add up to 38,000, the result that the waterfall
 * leads to.
 */
const steps = {
  columns: ["poste", "Du chiffre d’affaires au résultat"],
  rows: [
    ["Ventes", 412_000],
    ["Achats", -138_000],
    ["Services", -59_000],
    ["Personnel", -146_000],
    ["Autres", -31_000],
  ],
};
/**
 * The pairs are incomplete on purpose of layout: nothing to collect at 61-90 days, nothing to pay
 * at 0-30 days, and one row with an empty direction.
 */
const open = {
  columns: ["sens", "echeance", "montant"],
  rows: [
    ["À encaisser", "À venir", 1869],
    ["À encaisser", "0-30 j", 2505],
    ["À payer", "À venir", 6589],
    ["À payer", "61-90 j", 2065],
    ["", "0-30 j", 120],
  ],
};
/**
 * Rows out of date order, a null amount and a very long title give the timeline its edge cases.
 */
const due = {
  columns: ["date", "titre", "montant", "statut"],
  rows: [
    ["2026-12-05", "Emprunt four à sole, échéance 35", 1486, "30 jours"],
    ["2026-11-05", "Emprunt four à sole, échéance 34", 1486, "En retard"],
    ["2027-01-05", "Emprunt four à sole, échéance 36", null, "60 jours"],
    [
      "2027-03-15",
      "Contrat d’entretien annuel des chambres de pousse et des armoires froides du fournil",
      1120,
      "Plus tard",
    ],
  ],
};

/**
 * The type is a union because the rows of due may hold null, which those of months may not.
 */
const Example = (props: ParentProps<{ title: string; data: typeof months | typeof due }>) => (
  <figure>
    <figcaption>{props.title}</figcaption>
    <MdxStaticSource data={tableOf(props.data)}>{props.children}</MdxStaticSource>
  </figure>
);

const Charts = () => (
  <div class="chart-examples">
    <Example title="Barres et ligne" data={months}>
      <MdxBarChart y="TVA collectée,TVA déductible,TVA nette:line" colors="accent,neutral" />
    </Example>
    <Example title="Barres empilées" data={months}>
      <MdxBarChart y="TVA collectée,TVA déductible" stacked="true" />
    </Example>
    <Example title="Cascade" data={steps}>
      <MdxWaterfallChart title="Du chiffre d’affaires au résultat" />
    </Example>
    <Example title="Ligne, une perte en août" data={result}>
      <MdxLineChart fill="true" />
    </Example>
    <Example title="Secteurs" data={costs}>
      <MdxPieChart />
    </Example>
    <Example title="Sans donnée" data={{ ...costs, rows: [] }}>
      <MdxPieChart />
    </Example>
    <Example title="Tableau croisé" data={open}>
      <MdxPivotTable rows="sens" columns="echeance" values="montant" format="euro" />
    </Example>
    <Example title="Frise" data={due}>
      <MdxTimeline date="date" title="titre" value="montant" status="statut" format="euro" />
    </Example>
    <Example title="Progression" data={due}>
      <MdxProgress value="montant" max="2000" label="Couverture" format="euro" />
    </Example>
  </div>
);

export default { title: "Charts", component: Charts } satisfies Section;
