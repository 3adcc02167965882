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

test.each([
  ["Les Oliviers", "Passer l'escompte", "escompte_accorde"],
  ["Clients de passage", "Saisir les bons cadeaux", "bon_cadeau_utilise"],
])("the rest of what %s paid has its entry", async (party, button, type_od) => {
  const written = vi.fn();
  const stop = listen("tolvo-write-entry", written);
  const piece = { id: "F-1", party, number: "12", sign: 1, open: 1200 } as PayablePiece;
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
          part={{ piece, left: 24 }}
          movement={{ id: "m", label: "VIR", amount: 1176, operation_date: "2026-11-20" }}
          sellsVouchers
        />,
        props.children,
      ],
    ],
    use: useDatabase,
    answers: {
      "/database/mcp-call": () => ({ status: "OK", rows: [{ account: "44571", amount: 4 }] }),
    },
  });
  await page.getByRole("button", { name: button }).click();
  stop();
  expect(written).toHaveBeenCalledWith(expect.objectContaining({ type_od }));
});
