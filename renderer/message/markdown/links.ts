import { announce } from "../../foundation/window-events";
import { decoded } from "../../state/files/paths";

type LinkTarget = { type: "external"; href: string } | { type: "file"; path: string };

function classifyTolvoMarkdownHref(href: string): LinkTarget | undefined {
  if (/^https?:\/\//.test(href)) return { type: "external", href };
  const path = /^(?:(?=~\/|\/)|file:\/\/|openfile:\/\/)(.*)$/s.exec(href)?.[1];
  return path === undefined ? undefined : { type: "file", path: decoded(path) };
}

/** Files of the machine open beside the conversation; other links go their usual way. */
export function openLocalLink(event: MouseEvent) {
  if (!(event.target instanceof Element)) return;
  const href = event.target.closest("a")?.getAttribute("href");
  const target = href ? classifyTolvoMarkdownHref(href) : undefined;
  if (target?.type !== "file") return;
  event.preventDefault();
  event.stopPropagation();
  announce("openfile", { path: target.path });
}

/** The address that a piece of inline code consists of. */
function codeUrl(text: string): string | undefined {
  const address = text.trim().replace(/[),.;!?]+$/, "");
  return /^https?:\/\/[^\s<>()`"']+$/.test(address) && URL.canParse(address)
    ? new URL(address).href
    : undefined;
}

/** Agents like to write addresses as code: they become links all the same. */
export function markCodeLinks(root: ParentNode) {
  for (const code of root.querySelectorAll("code")) {
    const around = code.parentElement;
    if (around?.localName === "pre") continue;
    const address = codeUrl(code.textContent);
    if (around instanceof HTMLAnchorElement && around.classList.contains("external-link")) {
      if (address) around.href = address;
      else around.replaceWith(code);
    } else if (address) {
      const link = document.createElement("a");
      link.className = "external-link";
      link.href = address;
      link.target = "_blank";
      link.rel = "noopener noreferrer";
      code.replaceWith(link);
      link.append(code);
    }
  }
}
