import DOMPurify, { type Config } from "dompurify";
import { isEmbeddedPicture } from "../../foundation/embedded-picture";
import { DISPLAY_FORMULA, FORMULA } from "./formulas";
import { shortPath } from "./local-links";

/**
 * Agents write this text, and so do the senders of the pieces that they read. Nothing in it may run,
 * load, send or cover anything. The page's own policy allows pictures from everywhere: this list is
 * all that keeps their addresses from carrying figures out.
 */
const settings: Config = {
  ALLOWED_TAGS: [
    ...["p", "br", "hr", "h1", "h2", "h3", "h4", "h5", "h6", "blockquote", "pre", "span", "a"],
    ...["strong", "b", "em", "i", "u", "s", "del", "ins", "code", "kbd", "sub", "sup"],
    ...["ul", "ol", "li", "table", "thead", "tbody", "tr", "th", "td", "input", "img"],
  ],
  ALLOWED_ATTR: ["href", "title", "class", "align", "start", "checked", "type", "src", "alt"],
  // With these a text could draw a copy button of its own.
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  // Two slashes at the start of a local path, however written, name a server to Windows.
  ALLOWED_URI_REGEXP:
    /^(?:https?:\/\/|mailto:|(?:openfile:\/\/\/?|file:\/\/\/|~\/|\/)(?!\/|\\|%2f|%5c))/i,
  // The rule for addresses would otherwise be applied to every attribute.
  ADD_URI_SAFE_ATTR: ["title", "class", "align", "start", "checked", "type", "alt"],
  FORBID_CONTENTS: [
    ...["script", "style", "template", "noscript", "iframe", "object", "title"],
    ...["textarea", "select", "svg", "audio", "video"],
  ],
  RETURN_DOM_FRAGMENT: true,
  TRUSTED_TYPES_POLICY: null,
};

const ownClass = new RegExp(`^(?:${FORMULA}|${DISPLAY_FORMULA}|language-[^\\s]+)$`);
const localAddress = /^(?:\/|~\/|openfile:\/\/)/;

/** Links that leave the application say so to the page, which hands them to the system. */
function finish(element: Element) {
  switch (element.localName) {
    case "a": {
      const address = element.getAttribute("href");
      if (!address || localAddress.test(address)) return;
      element.className = "external-link";
      element.setAttribute("target", "_blank");
      element.setAttribute("rel", "noopener noreferrer");
      return;
    }
    case "img":
      if (!element.hasAttribute("src")) element.replaceWith(element.getAttribute("alt") ?? "");
      return;
    case "input":
      if (element.getAttribute("type") === "checkbox") element.setAttribute("disabled", "");
      else element.remove();
  }
}

function createCleaner() {
  const cleaner = DOMPurify(window);
  cleaner.setConfig(settings);
  cleaner.addHook("uponSanitizeAttribute", (_element, attribute) => {
    const { attrName, attrValue } = attribute;
    if (attrName === "class") attribute.keepAttr = ownClass.test(attrValue);
    else if (attrName === "src") attribute.keepAttr = isEmbeddedPicture(attrValue);
    else if (attrName === "href" && shortPath.test(attrValue)) {
      attribute.attrValue = `openfile://${attrValue}`;
    }
  });
  cleaner.addHook("afterSanitizeAttributes", finish);
  return cleaner;
}

let cleaner: ReturnType<typeof createCleaner> | undefined;

/** The elements of a text from outside, without anything that could do harm. */
export function clean(html: string): DocumentFragment {
  cleaner ??= createCleaner();
  const elements = cleaner.sanitize(html, { RETURN_DOM_FRAGMENT: true });
  if (!elements) throw new Error("This text has no form that could be shown");
  return elements;
}
