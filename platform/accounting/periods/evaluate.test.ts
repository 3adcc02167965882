import { expect, test } from "vitest";
import { monthlyRegime, openTestBooks } from "../testing/books";

test("tax is paid ahead from the second instalment of the second year on", async () => {
  const books = await openTestBooks();
  const february = { ...monthlyRegime, closing_month: 2, closing_day: 28 };
  const { siren } = monthlyRegime;
  await books.done("init_company", { siren, name: "Atelier" });
  const { exercises } = await books.done("init_fiscal_config", february);
  const [{ start_date }] = exercises as [{ start_date: string }];
  await books.done("init_company", { siren, name: "Atelier", date_creation: start_date });
  const instalments = await books.rows<{ status: string }>(
    `SELECT status FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code = '2571' ORDER BY end_date LIMIT 7`,
  );
  // Of March, when it began, to March after its end. That of June would follow the year before.
  expect(instalments.map(({ status }) => status === "EXEMPT")).toEqual([
    ...Array(6).fill(true),
    false,
  ]);
  await books.close();
});
