import { z } from "zod";
import { choice, parse } from "../core/fields";
import type { ChangeCall } from "../core/tool";
import type { Data, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { rejectPiece } from "./reject-piece";

/** Keeps an answer, with what the open question is about. */
export type Remember = (answer: string, more?: { readonly data?: Data }) => Promise<void>;

export type Answerer = (
  call: ChangeCall,
  id: string,
  resolution: unknown,
  remember: Remember,
) => Promise<void>;

export function chosen<const Value extends string>(
  resolution: unknown,
  values: readonly [Value, ...Value[]],
) {
  return parse(z.object({ action: choice(values) }), resolution).action;
}

/** The piece tells its `reason` as long as it is put aside. */
export const keepOrReject =
  (reason: string): Answerer =>
  async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["keep", "reject"]);
    if (answer === "reject") {
      await rejectPiece(call, id, reason);
      call.detail(`${reason}\u00a0: pièce écartée`);
    }
    await remember(answer);
  };

/** Carries out what the question proposed. */
export async function settledBy(
  settle: (call: ChangeCall, piece: Piece) => Promise<void>,
  call: ChangeCall,
  id: string,
): Promise<void> {
  const [piece] = await loadPieces(call.tx, [id]);
  if (piece) await settle(call, piece);
}
