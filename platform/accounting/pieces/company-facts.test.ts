/*
 * Files bills under varied spellings of the receiver's name and checks which ones the books take
 * for the company's own. The first test reads the stage that a bill reaches; the second looks for
 * an `orientation_undetermined` question among its blocking reasons. Its bills share one set of
 * books, so the order counts: the answer given near the end changes how the last name is judged.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

test("a bill that names a sole trader by her surname first is hers, whether she told her name twice or not", async () => {
  const { books, invoice } = await openBookkeeping();
  onTestFinished(() => books.close());
  const trader = { name: "Lise Arnaud", forme_juridique: "Entrepreneur individuel" };
  // No manager is given, so a sole trader's own name stands in; its words match in any order, with
  // "Mme" beside them.
  await books.done("init_company", { siren: monthlyRegime.siren, ...trader });
  const id = await invoice({ receiver: { nom: "Mme ARNAUD Lise" } });
  expect(await books.rows("SELECT stage FROM document WHERE id = $1", [id])).toEqual([
    { stage: "qualified" },
  ]);
});

test("a bill that writes the company's name a little otherwise is its own, and so is a name that its owner told once", async () => {
  const { books, invoice, done } = await openBookkeeping();
  onTestFinished(() => books.close());
  const company = { siren: monthlyRegime.siren, name: "Lampes Corvaisier et Associés" };
  await books.done("init_company", { ...company, adresse: "3 quai de la Fosse 44000 Nantes" });
  let bills = 0;
  const asksAbout = async (nom: string, more = {}) => {
    bills += 1;
    const montants = { ttc: 100 + bills, has_taxes: false };
    const numero_facture = `N-${bills}`;
    const id = await invoice({ numero_facture, montants, receiver: { nom, ...more } });
    const code = "orientation_undetermined";
    const asked = await books.rows(
      "SELECT FROM document WHERE id = $1 AND jsonb_path_exists(blocking_reasons, '$[*] ? (@.code == $code)', $2)",
      [id, { code }],
    );
    const answer = (action: string) =>
      done("document_action", "RESOLVE_BLOCKING", {
        document_id: id,
        code,
        resolution: { action },
      });
    // False when nothing was asked, else the function that answers.
    return asked.length > 0 && answer;
  };
  for (const own of ["Sté Lampes Corvaisier et Associés", "Lampes Corvaisier & Associés Nantes"]) {
    expect.soft(await asksAbout(own), own).toBe(false);
  }
  // Without "et" 21 characters are left, enough for a cut name, which needs 20.
  expect(await asksAbout("LAMPES CORVAISIER ET ASS")).toBe(false);
  // Her second company, and a customer's bill that came here by mistake.
  expect(await asksAbout("Lampes Corvaisier et Associés Location")).not.toBe(false);
  // Once a paper bears a number, looser spellings no longer count.
  const number = { registration_number: "987 654 324" };
  expect(await asksAbout("Sté Lampes Corvaisier et Associés", number)).not.toBe(false);

  // Too short for a cut name, so it is asked about once.
  const answer = await asksAbout("Corvaisier");
  if (answer) await answer("FACTURE_FOURNISSEUR");
  expect(await asksAbout("CORVAISIER")).toBe(false);
});
