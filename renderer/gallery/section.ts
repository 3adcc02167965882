import type { Component } from "solid-js";

/** One page of the gallery: each file of `sections/` exports one as its default. */
export interface Section {
  title: string;
  component: Component;
}
