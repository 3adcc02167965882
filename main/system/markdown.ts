/*
 * Turns Markdown into HTML through one shared Marked instance, whose own link renderer adds the
 * external attributes and escapes address and title.
 */
import { Marked } from "marked";

const renderer = new Marked({
  gfm: true,
  breaks: false,
  renderer: {
    /** Pages open these links outside; they know them by their class. */
    link({ href, title, tokens }) {
      const titled = title ? ` title="${escapeAttribute(title)}"` : "";
      const text = this.parser.parseInline(tokens);
      return `<a href="${escapeAttribute(href)}"${titled} class="external-link" target="_blank" rel="noopener noreferrer">${text}</a>`;
    },
  },
});

export function parseMarkdown(markdown: string): string {
  return renderer.parse(markdown, { async: false });
}

const entities: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

function escapeAttribute(text: string): string {
  // One pass over the text, so a quote becomes `&quot;` and the new ampersand is not escaped
  // again.
  return text.replace(/[&<>"']/g, (character) => entities[character] ?? character);
}
