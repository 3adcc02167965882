import { replaceEqualDeep } from "@tanstack/solid-query";
import { createMemo } from "solid-js";

/** Rows made from a statement, which is read again after each change: only those that differ are drawn anew. */
export const createKeptRows = <Row>(make: () => readonly Row[]) =>
  createMemo<readonly Row[]>((before) => replaceEqualDeep(before, make()), []);
