/*
 * Guards one promise across several components: when a caller's `class` changes after the first
 * drawing, the classes given in `classList` stay. Each is drawn with a changing class and a fixed
 * list.
 */
import { createSignal, type JSX } from "solid-js";
import { expect, test } from "vitest";
import { Checkbox } from "./checkbox/checkbox";
import { FileIcon } from "./icons/file-icon";
import { TolvoMenuSearch } from "./menu/rows";
import { Select } from "./select/select";
import { Switch } from "./switch/switch";
import { show } from "./testing";
import { InlineInput } from "./text-field/inline-input";

interface Classes {
  class: string;
  classList: Record<string, boolean>;
}

test.each<[string, (classes: Classes) => JSX.Element]>([
  ["checkbox", (classes) => <Checkbox {...classes} />],
  ["switch", (classes) => <Switch {...classes} />],
  ["file icon", (classes) => <FileIcon node={{ path: "a.pdf", type: "file" }} {...classes} />],
  ["inline input", (classes) => <InlineInput {...classes} />],
  ["search of a menu", (classes) => <TolvoMenuSearch {...classes} />],
  ["select", (classes) => <Select options={["a"]} triggerVariant="canon" {...classes} />],
])("%s: listed classes stay when the class changes", (_, draw) => {
  const [name, setName] = createSignal("first");
  const host = show(() =>
    draw({
      // A getter, for a plain value would be read once and `setName` would change nothing.
      get class() {
        return name();
      },
      classList: { listed: true },
    }),
  );
  // One selector asks for both classes on the same element, wherever in the component that is.
  expect(host.querySelector(".first.listed")).not.toBeNull();
  setName("second");
  // `:not(.first)` makes sure that the old class was replaced.
  expect(host.querySelector(".second.listed:not(.first)")).not.toBeNull();
});
