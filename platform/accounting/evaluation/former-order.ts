import { isDeepStrictEqual } from "node:util";
import type { Raised } from "../pieces/blocking";
import { askedOfHabits, type Blocking } from "../records/blockings";

/** Papers that come while it is open may make another answer likelier: each one stays where it was read. */
export function inFormerOrder(asked: Raised, former: Blocking | undefined): Raised {
  const { resolution_schema: schema } = asked;
  const order = former?.resolution_schema?.choices?.map(({ value }) => value);
  const isSame =
    askedOfHabits.includes(asked.code) && isDeepStrictEqual(former?.about, asked.about);
  if (!schema?.choices || !order || !isSame) return asked;
  const choices = schema.choices.toSorted(
    (one, other) => order.indexOf(one.value) - order.indexOf(other.value),
  );
  return { ...asked, resolution_schema: { ...schema, choices } };
}
