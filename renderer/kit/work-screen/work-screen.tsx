/*
 * Builds the parts of a work screen as plain elements that differ by their class names and take
 * the same few props.
 */
import type { JSX, ParentProps } from "solid-js";
import { classNames } from "../classes";
import "./work-screen.css";

interface BlockProps extends ParentProps {
  lang?: "fr" | undefined;
  class?: string | undefined;
  testId?: string | undefined;
  ref?: (element: HTMLDivElement) => void;
}

/**
 * Takes the fixed class names first and gives back a component. The name may hold several classes
 * parted by spaces, as the scrolling body does, and the caller's class is added to them.
 */
const block =
  (name: string) =>
  (props: BlockProps): JSX.Element => (
    <div
      ref={props.ref}
      lang={props.lang}
      class={classNames(name, props.class)}
      data-testid={props.testId}
    >
      {props.children}
    </div>
  );

/** The frame of a screen beside the conversation: a surface with its head, and a body that scrolls. */
export const TolvoWorkScreen = block("tolvo-work-screen");
export const TolvoWorkScreenSurface = block("tolvo-work-screen-surface");
export const TolvoWorkHead = block("tolvo-canon-work-head");
export const TolvoWorkScreenScroll = block("tolvo-work-screen-scroll tolvo-scroll-fade");
export const TolvoBreadcrumb = block("tolvo-canon-breadcrumb");

export const TolvoBreadcrumbSeparator = () => <span class="tolvo-canon-breadcrumb-sep">/</span>;
