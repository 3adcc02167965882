import type { Root, RootContent } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { gfmTableFromMarkdown } from "mdast-util-gfm-table";
import { mdxExpressionFromMarkdown } from "mdast-util-mdx-expression";
import {
  type MdxJsxFlowElement,
  type MdxJsxTextElement,
  mdxJsxFromMarkdown,
} from "mdast-util-mdx-jsx";
import { gfmTable } from "micromark-extension-gfm-table";
import { mdxExpression } from "micromark-extension-mdx-expression";
import { mdxJsx } from "micromark-extension-mdx-jsx";
import { mdxMd } from "micromark-extension-mdx-md";
import { splitHeader } from "./split-header";
import { readHeader, type ViewHeader } from "./view-header";

/** A view file: its header, and its text as a tree. Nothing of it is ever run. */
export interface MdxDocument {
  readonly ast: Root;
  readonly frontmatter: ViewHeader;
  /** The text that the tree's places are in, below so many lines of the file. */
  readonly body: string;
  readonly above: number;
}

export type MdxNode = Root | RootContent;
export type MdxElement = MdxJsxFlowElement | MdxJsxTextElement;

/** Fails with the place and the reason when it can't be read. */
export function parseMdx(text: string): MdxDocument {
  const { header, body, above } = splitHeader(text);
  return { frontmatter: readHeader(header), body, above, ast: parseBody(body) };
}

export function parseBody(text: string): Root {
  const ast = fromMarkdown(text, {
    extensions: [mdxMd(), mdxJsx(), mdxExpression(), gfmTable()],
    mdastExtensions: [mdxJsxFromMarkdown(), mdxExpressionFromMarkdown(), gfmTableFromMarkdown()],
  });
  const isModuleLine = ({ type, position }: RootContent) =>
    type === "paragraph" &&
    moduleLine.test(text.slice(position?.start.offset, position?.end.offset));
  return { ...ast, children: ast.children.filter((node) => !isModuleLine(node)) };
}

/** Agents write such lines out of habit; there is nothing to bring in. */
const moduleLine = /^(import\s([\s\S]*\sfrom\s+)?["']|export\s+(default|const|let|function)\s)/;

export const isElement = (node: MdxNode): node is MdxElement =>
  node.type === "mdxJsxFlowElement" || node.type === "mdxJsxTextElement";

/** What an element is written with: an expression is its own text, and a bare name is an empty one. */
export const attributesOf = (element: MdxElement): Readonly<Record<string, string>> =>
  Object.fromEntries(
    element.attributes.flatMap((attribute): [string, string][] => {
      if (attribute.type !== "mdxJsxAttribute") return [];
      const { name, value } = attribute;
      return [[name, typeof value === "string" ? value : (value?.value ?? "")]];
    }),
  );

/** Where a template waits for a text of the agent, with what it asks for. */
export const markerPattern = /\{\/\*\s*placeholder:(\S+)\s*([\s\S]*?)\*\/\}/g;

export const markersIn = (text: string): readonly string[] =>
  Array.from(text.matchAll(markerPattern), ([, name = ""]) => name);
