import DOMPurify, { type Config } from "dompurify";
import { DISPLAY_FORMULA, FORMULA } from "./formulas";

/**
 * Agents write this text, and so do the senders of the pieces that they read. Nothing in it may run,
 * load, send or cover anything; the page's own policy allows pictures from everywhere, so that this
 * list is all that keeps their addresses from carrying figures out.
 */
const settings = {
  ALLOWED_TAGS: [
    ...["p", "br", "hr", "h1", "h2", "h3", "h4", "h5", "h6", "blockquote", "pre", "span"],
    ...["strong", "b", "em", "i", "u", "s", "del", "ins", "code", "kbd", "sub", "sup"],
    ...["ul", "ol", "li", "table", "thead", "tbody", "tr", "th", "td", "input", "img"],
    ...["a"],
  ],
  ALLOWED_ATTR: ["href", "title", "class", "align", "start", "checked", "type", "src", "alt"],
  // With these a text could draw a copy button of its own.
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  // Of local paths none with two slashes at its start, however written: Windows takes it for a server's name.
  ALLOWED_URI_REGEXP:
    /^(?:https?:\/\/|mailto:|(?:openfile:\/\/\/?|file:\/\/\/|~\/|\/)(?!\/|\\|%2f|%5c))/i,
  // The rule for addresses would otherwise be applied to every attribute.
  ADD_URI_SAFE_ATTR: ["title", "class", "align", "start", "checked", "type", "alt"],
  FORBID_CONTENTS: [
    ...["script", "style", "template", "noscript", "iframe", "object", "title"],
    ...["textarea", "select", "svg", "audio", "video"],
  ],
  RETURN_DOM_FRAGMENT: true,
} satisfies Config;

const ownClass = new RegExp(`^(?:${FORMULA}|${DISPLAY_FORMULA}|language-[^\\s]+)$`);
const embeddedPicture = /^data:image\/(?:png|jpeg|gif|webp)[;,]/i;

const isLocal = (address: string) => /^(?:\/|~\/|openfile:\/\/)/.test(address);

function createCleaner() {
  const purifier = DOMPurify(window);

  purifier.addHook("uponSanitizeAttribute", (_element, attribute) => {
    const { attrName, attrValue } = attribute;
    if (attrName === "class") attribute.keepAttr = ownClass.test(attrValue);
    if (attrName === "src") attribute.keepAttr = embeddedPicture.test(attrValue);
  });

  purifier.addHook("afterSanitizeAttributes", (element) => {
    if (element instanceof HTMLAnchorElement) {
      const address = element.getAttribute("href");
      if (!address || isLocal(address)) return;
      element.className = "external-link";
      element.target = "_blank";
      element.rel = "noopener noreferrer";
    }
    if (element instanceof HTMLImageElement && !element.hasAttribute("src")) {
      element.replaceWith(element.alt);
    }
    if (element instanceof HTMLInputElement) {
      if (element.type === "checkbox") element.disabled = true;
      else element.remove();
    }
  });
  return purifier;
}

let cleaner: ReturnType<typeof createCleaner> | undefined;

/** The elements of a text from outside, without anything that could do harm. */
export function clean(html: string): DocumentFragment {
  cleaner ??= createCleaner();
  const elements = cleaner.sanitize(html, settings);
  if (!elements) throw new Error("This text has no form that could be shown");
  return elements;
}
