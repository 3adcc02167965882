/*
 * Wraps Kobalte's accordion so that its parts carry the marks and merged classes that style sheets
 * can select by. Each part splits the class props off, passes the rest on to Kobalte and sets its
 * own mark after them. Behaviour such as opening and closing stays with Kobalte.
 */
import * as KitAccordion from "@kobalte/core/accordion";
import { type ComponentProps, type ParentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./accordion.css";

/**
 * Both ways of giving classes in Solid; `mergedClasses` makes one `classList` of them.
 */
interface Classes {
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

type AccordionProps = ParentProps<KitAccordion.AccordionRootProps<HTMLDivElement>> & Classes;

function Root(props: AccordionProps) {
  // `splitProps` keeps the props reactive, whereas destructuring them would read each value once.
  const [local, rest] = splitProps(props, ["class", "classList"]);
  // The mark comes after the spread, so a caller's `data-component` can't replace it.
  return (
    <KitAccordion.Root {...rest} data-component="accordion" classList={mergedClasses(local)} />
  );
}

type AccordionItemProps = ParentProps<KitAccordion.AccordionItemProps<HTMLDivElement>> & Classes;

function Item(props: AccordionItemProps) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return (
    <KitAccordion.Item {...rest} data-slot="accordion-item" classList={mergedClasses(local)} />
  );
}

function Header(props: ComponentProps<"h3">) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return (
    <KitAccordion.Header {...rest} data-slot="accordion-header" classList={mergedClasses(local)} />
  );
}

/**
 * `type` is left out of the props, so a caller that passes one doesn't compile.
 */
function Trigger(props: Omit<ComponentProps<"button">, "type">) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return (
    <KitAccordion.Trigger
      {...rest}
      data-slot="accordion-trigger"
      classList={mergedClasses(local)}
    />
  );
}

function Content(props: ComponentProps<"div">) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return (
    <KitAccordion.Content
      {...rest}
      data-slot="accordion-content"
      classList={mergedClasses(local)}
    />
  );
}

/**
 * The parts are put on `Root` itself, so one import serves both `<Accordion>` and
 * `<Accordion.Item>`.
 */
export const Accordion = Object.assign(Root, { Item, Header, Trigger, Content });

/** Stays at the top of what scrolls while its section passes. */
export function StickyAccordionHeader(props: ParentProps<Classes>) {
  // This goes through `Header`, so the element bears two marks: this `data-component` and the
  // `accordion-header` slot.
  return (
    <Accordion.Header data-component="sticky-accordion-header" classList={mergedClasses(props)}>
      {props.children}
    </Accordion.Header>
  );
}
