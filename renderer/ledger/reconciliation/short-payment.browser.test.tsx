/*
 * Mounts the hint on a partly paid piece in a real page and checks which way out it offers for the
 * rest. One helper builds the piece, the movement and the providers, and answers the database call
 * with one fixed row. The tests click a button, then look at what left the component: a window
 * event or a call of the callback.
 */
import type { ParentProps } from "solid-js";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { PayablePiece } from "../../../platform/accounting/proposals/known";
import { DatabaseProvider, useDatabase } from "../../data/context";
import { UiI18nBridge } from "../../foundation/language/context";
import { listen } from "../../foundation/window-events";
import { DialogProvider } from "../../kit/dialog/stack";
import { openState } from "../../state/testing/open-state";
import { SDKProvider } from "../../sync/bundles/contexts";
import { ShortPayment } from "./short-payment";

/** What is left of a piece, once a movement has paid the other part. */
async function openRest(told: Partial<PayablePiece>, left: number, onInsured = vi.fn()) {
  const piece = { id: "F-1", party: null, sign: 1, open: 1200, paid: 0, ...told } as PayablePiece;
  // The movement follows from the rest: 1200 open with 24 left gives 1176 coming in, and with a
  // sign of -1 and 1000 left gives -200 going out.
  const amount = piece.sign * (piece.open - left);
  await openState({
    host: document.body.appendChild(document.createElement("div")),
    platform: { dbReady: () => true },
    providers: [
      UiI18nBridge,
      DialogProvider,
      (props: ParentProps) => <SDKProvider directory="/acme">{props.children}</SDKProvider>,
      DatabaseProvider,
      (props: ParentProps) => [
        <ShortPayment
          part={{ piece, left }}
          movement={{ id: "m", label: "VIR", amount, operation_date: "2026-11-20" }}
          sellsVouchers
          onInsured={onInsured}
        />,
        props.children,
      ],
    ],
    use: useDatabase,
    answers: {
      "/database/mcp-call": () => ({ status: "OK", rows: [{ account: "44571", amount: 4 }] }),
    },
  });
}

// Both rows leave the same 24 of 1200, so the party alone decides between discount and vouchers.
test.each([
  ["Les Oliviers", "Passer l'escompte", "escompte_accorde"],
  ["Clients de passage", "Saisir les bons cadeaux", "bon_cadeau_utilise"],
])("the rest of what %s paid has its entry", async (party, button, type_od) => {
  const written = vi.fn();
  const stop = listen("tolvo-write-entry", written);
  await openRest({ party, number: "12" }, 24);
  await page.getByRole("button", { name: button }).click();
  stop();
  expect(written).toHaveBeenCalledWith(expect.objectContaining({ type_od }));
});

test("an insurer may have paid the rest of a repair, and an instalment leaves no discount", async () => {
  const onInsured = vi.fn();
  await openRest({ sign: -1, category: "entretien_reparation" }, 1000, onInsured);
  await page.getByRole("button", { name: "Payé par l'assurance" }).click();
  expect(onInsured).toHaveBeenCalledWith(1000);
  await openRest({ sign: -1, category: "assurance" }, 900);
  await expect.element(page.getByText("Il restera 900,00")).toBeVisible();
  // The count is read once, without retrying, which is why the text is awaited before it.
  expect(page.getByRole("button").elements()).toHaveLength(1);
});
