import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

test("a bill that names a sole trader by her surname first is hers, whether she told her name twice or not", async () => {
  const { books, invoice } = await openBookkeeping();
  onTestFinished(() => books.close());
  const trader = { name: "Lise Arnaud", forme_juridique: "Entrepreneur individuel" };
  await books.done("init_company", { siren: monthlyRegime.siren, ...trader });
  const id = await invoice({ receiver: { nom: "Mme ARNAUD Lise" } });
  expect(await books.rows("SELECT stage FROM document WHERE id = $1", [id])).toEqual([
    { stage: "qualified" },
  ]);
});
