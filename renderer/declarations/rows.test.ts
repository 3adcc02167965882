/*
 * Checks how obligations, computed declarations and a plan become rows, and what badge, steps and
 * balance a row then shows. The builders give complete records for one form and period, CA3 in
 * November, so a case states just what differs. Most cases go through `declarationRows`, which
 * joins records by period and form, and hand the row to the badge and step helpers. The day is
 * passed in as text, so results don't depend on the clock.
 */
import { expect, test } from "vitest";
import type {
  FiscalDeclarationRow,
  FiscalObligationRow,
} from "../../platform/accounting/records/declarations";
import type { WorkflowFamily } from "../../platform/accounting/records/workflow-actions";
import { actionPlan, ofPeriod } from "../data/testing/workflow-action";
import { balanceOf, statusBadge } from "./badges";
import { declarationRows, findForm, shownReturns } from "./rows";
import { stepLabel, stepsFor } from "./steps";

/**
 * `not_computed` is no status that `standingOf` looks for, so an untouched obligation gets its
 * standing from the declaration, the plan and the due date.
 */
const obligation = (fields: Partial<FiscalObligationRow>): FiscalObligationRow => ({
  form_code: "CA3",
  form_label: "Taxe sur la valeur ajoutée",
  due_date: "2026-12-21",
  period_id: "november",
  status: "PENDING",
  declaration_status: "not_computed",
  declaration_status_label: "À préparer",
  ...fields,
});
/**
 * Prepared by default: an empty override in the table already means a return that is ready to be
 * filed.
 */
const declaration = (fields: Partial<FiscalDeclarationRow>): FiscalDeclarationRow => ({
  id: "decl_1",
  form_code: "CA3",
  form_label: "",
  period_id: "november",
  state: "PREPARED",
  visible_forms: null,
  payable: 0,
  payable_display: null,
  carried: null,
  left_to_pay: null,
  line_count: 0,
  entry_count: 0,
  artifact_filename: "CA3.pdf",
  artifact_url: "/CA3.pdf",
  submitted_at: null,
  ...fields,
});
/**
 * One action in one period. `subject_key` follows the family unless a case needs to tell apart two
 * subjects of the same family.
 */
const planOf = (
  family: WorkflowFamily,
  form: string,
  blocked_by: string[] = [],
  subject_key: string = family,
) =>
  actionPlan({
    quick_actions: [
      ofPeriod("november", {
        family,
        blocked_by,
        subject_key,
        key: { scope_type: "period", scope_id: null, qualifiers: [{ key: "form", value: form }] },
      }),
    ],
  });

/**
 * Wording of the obligation alone: the standing `to_file` comes from the `PREPARED` declaration
 * beside it.
 */
const ready = {
  declaration_status: "file_zero",
  declaration_status_label: "À déposer à néant",
} as const;
/**
 * Both fields count. `status` makes a row filed when there is no declaration; `declaration_status`
 * keeps it filed when the declaration is `NEEDS_REVISION`.
 */
const filed = { declaration_status: "filed", status: "FILED" } as const;
const das2 = { form_code: "DAS2" } as const;
const accounts = { form_code: "DEPOT_COMPTES" } as const;
/**
 * Completed with `.das2` or `.depot_comptes` to form a family, whereas `special` is a whole family
 * and gets its suffix in the subject key.
 */
const service = "declaration.service_backed";
const special = "declaration.special_cases";

// Columns are the name, obligation fields, declaration fields or null, plan, badge label and step
// labels. The same blocked action reads differently by form: CA3 with `["x"]` can still be
// prepared, while DEPOT_COMPTES waits for the returns, because `standingOf` holds back formalities
// alone.
test.each([
  ["time hasn't come", {}, null, null, "En attente", []],
  [
    "is late and in no plan",
    { due_date: "2026-05-05" },
    null,
    null,
    "À préparer",
    ["Préparer", "Géré hors Tolvo"],
  ],
  // Also when books aren't complete, or the year is closed: the refusal says what is missing.
  [
    "can be prepared",
    {},
    null,
    planOf("declaration.prepare", "CA3", ["x"]),
    "À préparer",
    ["Préparer"],
  ],
  ["is prepared", ready, {}, null, "À déposer à néant", ["Déposer"]],
  [
    "is an instalment on an unknown tax",
    { ...ready, form_code: "2571" },
    { form_code: "2571", payable: null },
    null,
    "À déposer à néant",
    ["Préparer à nouveau", "Déposer"],
  ],
  ["is filed", filed, { state: "SUBMITTED" }, null, "Déposé", []],
  [
    "was noted as filed, maybe by mistake",
    filed,
    { state: "SUBMITTED", submitted_at: "2026-12-01" },
    null,
    "Déposé",
    ["Préparer la rectificative"],
  ],
  ["was filed elsewhere", filed, null, null, "Déposé", []],
  [
    "books changed since",
    { declaration_status: null },
    { state: "NEEDS_REVISION", payable: 1444 },
    null,
    "À réviser",
    ["Préparer à nouveau", "Déjà déposée\u00a0: 1\u202f444,00\u00a0€"],
  ],
  [
    "books changed since it was filed",
    { declaration_status: null },
    { state: "NEEDS_REVISION", submitted_at: "2026-12-01" },
    null,
    "À réviser",
    ["Préparer la rectificative"],
  ],
  [
    "was filed, and its period only opened again",
    filed,
    { state: "NEEDS_REVISION", submitted_at: "2026-12-01" },
    null,
    "Déposé",
    ["Préparer la rectificative"],
  ],
  ["has nothing to pay", { declaration_status: "not_due" }, {}, null, "Non dû", ["Classer"]],
  ["is exempt", { status: "EXEMPT", declaration_status: "exempt" }, null, null, "Non dû", []],
  ["formality of a running year", das2, null, null, "En attente", []],
  [
    "formality of an ended year",
    das2,
    null,
    planOf(`${service}.das2`, "DAS2"),
    "À générer",
    ["Générer la preuve", "J'ai déposé"],
  ],
  [
    "formality that needs the returns",
    accounts,
    null,
    planOf(`${service}.depot_comptes`, "DEPOT_COMPTES", ["x"]),
    "En attente des déclarations",
    [],
  ],
  [
    "one of two annual returns",
    { form_code: "LIASSE_RN" },
    null,
    planOf(special, "", [], `${special}:liasse_regime_choice`),
    "À confirmer",
    ["Confirmer le régime"],
  ],
  [
    "annual return beside VAT that is owed in franchise",
    { form_code: "LIASSE_RSI" },
    null,
    planOf(special, "", [], `${special}:owed_in_franchise`),
    "En attente",
    [],
  ],
] as const)("%s", (_, asked, computed, plan, label, steps) => {
  // An empty object is truthy, so `{}` adds the default declaration and null adds none. A case
  // that changes the form must do so in both records: 2571 on one side and CA3 on the other would
  // give two rows.
  const inventory = {
    obligations: [obligation(asked)],
    declarations: computed ? [declaration(computed)] : [],
  };
  // On this day the default due date, 2026-12-21, is still ahead, and 2026-05-05 has passed. Dates
  // are compared as ISO text.
  const [row] = declarationRows(inventory, plan, "2026-12-03");
  if (!row) throw new Error("no row");
  expect([statusBadge(row).label, stepsFor(row).map((step) => stepLabel(step, row))]).toEqual([
    label,
    steps,
  ]);
});

test("what is late is red as long as it isn't done; the first due comes first", () => {
  // Given out of order on purpose: the rows must come back sorted by due date.
  const inventory = {
    obligations: [
      obligation({ due_date: "2027-01-21", period_id: "december" }),
      obligation({}),
      obligation({ ...filed, due_date: "2026-11-21", period_id: "october" }),
    ],
    declarations: [],
  };
  // Three days after November's due date. October is overdue too, but filed, so it isn't late.
  // Without a plan, an `unplanned` row counts as late, which makes November critical.
  const rows = declarationRows(inventory, null, "2026-12-24");
  expect(rows.map((row) => [row.periodId, statusBadge(row).tone])).toEqual([
    ["october", "success"],
    ["november", "critical"],
    ["december", "neutral"],
  ]);
});

test("a form is found in its annual return; one without business has its place, a replaced one has none", () => {
  // No obligation means no due date, so these rows sort by code. The archived return is dropped
  // before rows are made.
  const rows = declarationRows(
    {
      obligations: [],
      declarations: [
        declaration({ state: "ARCHIVED", form_code: "LIASSE_RN" }),
        declaration({ form_code: "LIASSE_RSI", visible_forms: ["2033A", "2033B"] }),
        declaration({}),
      ],
    },
    null,
    "2026-12-24",
  );
  const returns = shownReturns(rows, "november");
  // 2033B is found through `visible_forms`. LIASSE_RSI matches a row's own code and opens on the
  // first visible form, 2033A. 2033G isn't among the visible ones, and no remaining row covers
  // 2050.
  const found = ["CA3", "2033B", "LIASSE_RSI", "2033G", "2050"].map((code) => {
    const place = findForm(returns, code);
    return place && [place.row.code, place.form];
  });
  expect(found).toEqual([
    ["CA3", "CA3"],
    ["LIASSE_RSI", "2033B"],
    ["LIASSE_RSI", "2033A"],
    undefined,
    undefined,
  ]);
});

test("a return has no sum once the books say another one", () => {
  // The same 118 reads "À payer" in a filed return below, so it is the standing that withholds the
  // balance here.
  const former = declaration({ state: "NEEDS_REVISION", payable: 118 });
  expect(balanceOf({ standing: "to_revise", declaration: former })).toBeUndefined();
});

// `left_to_pay` goes before `payable`: 900 with 200 left shows 200, and 700 with 0 left is
// settled. A null `payable` is unknown and has no balance, unlike 0.
test.each([
  [{ payable: 118 }, "À payer"],
  [{ payable: -80 }, "À recevoir"],
  [{ payable: 0, carried: 90 }, "Crédit"],
  [{ payable: 0 }, "Solde nul"],
  [{ payable: null }, undefined],
  [{ payable: 900, left_to_pay: 200 }, "À payer", "200,00\u00a0€"],
  [{ payable: 700, left_to_pay: 0 }, "Solde nul"],
])("a return with %j reads %s", (fields, direction, amount?: string) => {
  const told = balanceOf({ standing: "filed", declaration: declaration(fields) });
  expect(told?.direction).toBe(direction);
  // Two-column cases leave `amount` undefined and check the direction alone.
  if (amount) expect(told?.amount).toBe(amount);
});
