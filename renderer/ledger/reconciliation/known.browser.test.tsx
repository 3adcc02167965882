/*
 * Checks how the known pieces of a movement change while a form is open. A stubbed database
 * answers from a variable that the test replaces midway, then a change is announced under a
 * pointer that keeps moving. The list must hold still until the pointer rests, and then only gain
 * what is new.
 */
import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { OPEN_PIECES_SQL } from "../../../platform/accounting/proposals/payable-pieces-sql";
import { DatabaseProvider } from "../../data/context";
import { announce } from "../../foundation/window-events";
import { openState } from "../../state/testing/open-state";
import { SDKProvider } from "../../sync/bundles/contexts";
import { createKnown } from "./known";

const movement = { id: "m", label: "CB VITRERIE", amount: -48, operation_date: "2027-01-01" };
const bill = (id: string, open: number) => ({
  id,
  nature: "FACTURE_FOURNISSEUR",
  party: id,
  sign: -1,
  open,
  paid: 0,
  date: "2027-01-01",
});

test("a form takes in a piece that came since, once nobody moves in it, and leaves the others as they were", async () => {
  let pieces = [bill("old", 30)];
  const known = await openState({
    platform: { dbReady: () => true },
    providers: [
      (props: ParentProps) => <SDKProvider directory="/acme">{props.children}</SDKProvider>,
      DatabaseProvider,
    ],
    use: () => createKnown(movement),
    answers: {
      "/database/mcp-call": (args) => {
        // Only the statement for open pieces gets rows. All others get none, and the same answer
        // also serves the call for categories.
        const isOpen = Object.values(Object(args.args)).includes(OPEN_PIECES_SQL);
        return { status: "OK", categories: [], rows: isOpen ? pieces : [] };
      },
    },
  });
  const offered = () => known.state.choosable().pieces?.map(({ id, open }) => `${id} ${open}`);
  await expect.poll(offered).toEqual(["old 30"]);

  // The old piece changes too, from 30 to 12, to show that an amount already seen isn't replaced.
  pieces = [bill("new", 48), bill("old", 12)];
  announce("tolvo-db-changed", {});
  // A pointer move every 50 ms counts as somebody at work, which holds the new piece back.
  const busy = setInterval(() => dispatchEvent(new PointerEvent("pointermove")), 50);
  await new Promise((done) => setTimeout(done, 1200));
  // Asked once, without polling, since a list that changed too early must fail here.
  expect(offered()).toEqual(["old 30"]);
  clearInterval(busy);
  // The new piece comes last although the books list it first, and the old one still has 30.
  await expect.poll(offered, { timeout: 3000 }).toEqual(["old 30", "new 48"]);
});
