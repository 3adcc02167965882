import {
  depositsCounted,
  invoicesCounted,
  type SourceAnswer,
  salesShared,
  sourceKinds,
} from "../../../../platform/accounting/records/sales-sources";
import type { SalesSourceRow } from "../../company-sql";

const labels: Readonly<Record<SourceAnswer["answer"], string>> = {
  all: "Toutes",
  paid: "Celles payées sur place ou par carte",
  none: "Aucune",
  counted: "Comptés le jour de leur paiement",
  apart: "Comptés à part",
  same: "Les mêmes ventes",
  other: "D’autres ventes",
};

const optionsOf = (values: readonly SourceAnswer["answer"][]) =>
  values.map((value) => ({ value, label: labels[value] }));

/** What was said of a source about one thing. */
export interface ToldOfSource {
  readonly source: string;
  readonly title: string;
  readonly description: string;
  readonly options: ReturnType<typeof optionsOf>;
  readonly last: SourceAnswer;
  /** What held before the day of the last one. */
  readonly former: SourceAnswer | undefined;
}

const nameOf = ({ kind, name }: SalesSourceRow) => name || sourceKinds[kind];

export const toldOfSources = (all: readonly SalesSourceRow[]): readonly ToldOfSource[] =>
  all.flatMap((source) =>
    [...new Set(source.answers.map(({ about }) => about))].flatMap((about) => {
      const told = source.answers
        .filter((one) => one.about === about)
        .toSorted((one, other) => (one.since ?? "").localeCompare(other.since ?? ""));
      const last = told.at(-1);
      const other = all.find(({ id }) => id === about);
      if (!last) return [];
      const [description, values] =
        about === "invoices"
          ? ["Vos factures qui sont aussi dans ses totaux", invoicesCounted]
          : about === "deposits"
            ? ["Les acomptes payés sur place", depositsCounted]
            : [`Comparée à «\u00a0${other ? nameOf(other) : "une autre"}\u00a0»`, salesShared];
      return {
        source: source.id,
        title: nameOf(source),
        description,
        options: optionsOf(values),
        last,
        former: told.at(-2),
      };
    }),
  );
