import type { TestBooks } from "../../testing/books";
import type { Movement } from "../known";
import { payablePieces } from "../payable-pieces";
import { OPEN_PIECES_SQL, paidPiecesSql } from "../payable-pieces-sql";

/** The pieces that the form of a movement offers. */
export const payableFor = async (
  { rows }: Pick<TestBooks, "rows">,
  movement: Pick<Movement, "id" | "amount"> & Partial<Pick<Movement, "label">>,
) =>
  payablePieces(
    { label: "", ...movement },
    {
      open: await rows(OPEN_PIECES_SQL),
      paid: await rows(paidPiecesSql([movement])),
    },
  );
