import { type ComponentProps, splitProps } from "solid-js";
import { usePlatform } from "../../foundation/platform/context";
import { classNames } from "../classes";
import "./link.css";

/** Opens its address outside the application. */
export function Link(props: ComponentProps<"a">) {
  const platform = usePlatform();
  const [local, rest] = splitProps(props, ["href", "class"]);
  return (
    <a
      {...rest}
      href={local.href}
      class={classNames("text-text-strong underline", local.class)}
      onClick={(event) => {
        if (!local.href) return;
        event.preventDefault();
        platform.openLink(local.href);
      }}
    />
  );
}
