/*
 * Turns the parsed tree of a view into what is shown. MdxNodes hands each node to draw, which
 * picks the HTML by the node's type and calls MdxNodes again for its children. Elements go to Tag,
 * which finds their component by name and gives it a function for the inner content, so the
 * component decides where its children are drawn. The ViewDrawing is passed down unchanged and
 * supplies the header and the values. Unknown or failing tags become an alert in their own place,
 * and the rest of the view still stands.
 */
import { ErrorBoundary, For, type JSX, Show } from "solid-js";
import { fill } from "../../../platform/accounting/records/source-sql";
import {
  attributesOf,
  isElement,
  type MdxElement,
  type MdxNode,
  markerPattern,
} from "../../../platform/accounting/records/view-file";
import { columnFault } from "../../../platform/accounting/records/view-tags";
import { Alert } from "../../forms/alert";
import { isEmbeddedPicture } from "../../foundation/embedded-picture";
import { frenchSigns } from "../../foundation/french-signs";
import { capitalise, errorText } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { TolvoTag } from "../../kit/tag/tag";
import { type MdxSourceData, useOptionalSource } from "../sources/contexts";
import { textOf, type ViewDrawing, valueNamed } from "./drawing";
import { tags } from "./tags";

interface Drawn<Node extends MdxNode = MdxNode> {
  readonly node: Node;
  readonly view: ViewDrawing;
}

/**
 * Narrows a node to one type, so that Heading and TextTable can read fields such as depth that
 * other nodes lack.
 */
type NodeOf<Type extends MdxNode["type"]> = Extract<MdxNode, { type: Type }>;

/** Draws a view's text, with the tags in it. Nothing there is run, and only links lead out. */
export const MdxNodes = (props: {
  readonly nodes: readonly MdxNode[];
  readonly view: ViewDrawing;
}) => <For each={props.nodes}>{(node) => draw({ node, view: props.view })}</For>;

function draw({ node, view }: Drawn): JSX.Element {
  // A function, so that the children are made only inside the element that takes them. A node
  // without children gives false, which draws nothing.
  const inner = () => "children" in node && <MdxNodes nodes={node.children} view={view} />;
  if (isElement(node)) return <Tag node={node} view={view} />;
  switch (node.type) {
    case "text":
      return frenchSigns(node.value);
    case "heading":
      return <Heading node={node} view={view} />;
    case "paragraph":
      // Tags on one line are blocks of their own all the same.
      return node.children.every(isTagOrBlank) ? inner() : <p>{inner()}</p>;
    case "strong":
      return <strong>{inner()}</strong>;
    case "emphasis":
      return <em>{inner()}</em>;
    case "inlineCode":
      // Unlike plain text, code doesn't go through frenchSigns: its signs have to stay as they
      // were written.
      return <code>{node.value}</code>;
    case "code":
      return <pre>{node.value}</pre>;
    case "blockquote":
      return <blockquote>{inner()}</blockquote>;
    case "list":
      // A list that starts at 3 in the text goes on from 3 here too.
      return node.ordered ? <ol start={node.start ?? 1}>{inner()}</ol> : <ul>{inner()}</ul>;
    case "listItem":
      return <li>{inner()}</li>;
    case "break":
      return <br />;
    case "thematicBreak":
      return <hr />;
    case "table":
      return <TextTable node={node} view={view} />;
    case "link":
      return <TextLink url={node.url}>{inner()}</TextLink>;
    case "image":
      // A picture from the web would tell its server when the view is looked at.
      return isEmbeddedPicture(node.url) ? <img src={node.url} alt={node.alt ?? ""} /> : node.alt;
    case "mdxTextExpression":
      return <>{valueNamed(node.value, view.values())}</>;
    case "mdxFlowExpression":
      // The braces are put back because Marker works on the whole text, and takes the first and
      // last sign off again when it isn't a marker.
      return <Marker text={`{${node.value}}`} view={view} />;
    case "fault":
      return (
        <Alert icon="triangle-alert" tone="critical" title="Erreur de parsing">
          {node.reason}
        </Alert>
      );
    default:
      // A type without a case of its own still shows its children, and a leaf shows nothing.
      return inner();
  }
}

/**
 * Blank text counts as well, since the spaces between two tags on one line are nodes too. A list
 * without nodes also passes "every", so an empty paragraph draws no <p>.
 */
const isTagOrBlank = (node: MdxNode) =>
  isElement(node) || (node.type === "text" && node.value.trim() === "");

/**
 * What runs along within a line. A node of another type, such as a list or a heading, ends the
 * phrase before it.
 */
const phrases = ["text", "strong", "emphasis", "inlineCode", "link", "break", "mdxTextExpression"];

/** Text that stands in a tag without a paragraph gets one: else each of its words would be a block. */
function inParagraphs(nodes: readonly MdxNode[]): readonly MdxNode[] {
  // A text, a strong and then a list give two blocks: one paragraph that holds the first two, and
  // the list as it was.
  const blocks: MdxNode[] = [];
  let phrase: MdxNode[] = [];
  // Closes the phrase gathered so far. A blank one is dropped, so the space between two blocks
  // makes no empty paragraph.
  const end = () => {
    if (!phrase.every(isTagOrBlank)) {
      blocks.push({ type: "paragraph", children: phrase } as MdxNode);
    }
    // A new array rather than an emptied one: the paragraph just pushed still holds the old one.
    phrase = [];
  };
  for (const node of nodes) {
    if (phrases.includes(node.type)) {
      phrase.push(node);
      continue;
    }
    end();
    blocks.push(node);
  }
  // The last phrase has no block after it that would close it.
  end();
  return blocks;
}

function Heading(props: Drawn<NodeOf<"heading">>) {
  // Reading these once is enough, as For draws a new heading when the node is another one.
  const { node, view } = props;
  const isInfo = (child: MdxNode) => isElement(child) && child.name === "Info";
  // Info tags are never drawn in a heading: their attributes are read here, and content leaves
  // them out.
  const told = node.children.flatMap((child) =>
    isElement(child) && child.name === "Info" ? [attributesOf(child)] : [],
  );
  const content = () => (
    <MdxNodes nodes={node.children.filter((child) => !isInfo(child))} view={view} />
  );
  // Only sections of the second and third level in a plain view get the button, not those of
  // reports or templates. One Info with "hide" takes it away, whatever value is written there.
  const isExplained =
    view.header.type === "view" &&
    (node.depth === 2 || node.depth === 3) &&
    !told.some((info) => "hide" in info);
  /** It is sent in the user's name, who never saw what the file adds. */
  const prompt = () => {
    // The first Info with a prompt that isn't empty counts, later ones are passed over.
    const more = told.find((info) => info.prompt)?.prompt;
    const asked = `Explique-moi la section « ${textOf(node).trim()} » de la vue « ${view.header.title} ».`;
    return more ? `${asked} Son fichier précise\u00a0: « ${more} »` : asked;
  };
  /** The button isn't part of its name. */
  const name = () => (isExplained ? textOf(node, view.values()) : undefined);
  // Kept apart from content so that the h2 and h3 below can put the button after their text.
  const more = () => (
    <Show when={isExplained}>
      <InfoButton prompt={prompt()} />
    </Show>
  );
  switch (node.depth) {
    case 1:
      return <h1 class="tolvo-canon-page-title">{content()}</h1>;
    case 2:
      return (
        <h2 class="tolvo-canon-section-title" aria-label={name()}>
          {content()}
          {more()}
        </h2>
      );
    case 3:
      return (
        <h3 class="tolvo-canon-section-title" aria-label={name()}>
          {content()}
          {more()}
        </h3>
      );
    case 4:
      return <h4>{content()}</h4>;
    case 5:
      return <h5>{content()}</h5>;
    case 6:
      return <h6>{content()}</h6>;
  }
}

/**
 * The button sends nothing by itself: it announces the prompt as an event, and whoever listens for
 * that name takes it from there.
 */
const InfoButton = (props: { readonly prompt: string }) => (
  <button
    type="button"
    data-slot="mdx-info"
    title="Demander une explication à l'agent"
    aria-label="Demander une explication à l'agent"
    onClick={() => announce("tolvo-inject-prompt", { prompt: props.prompt })}
  >
    <OutlineIcon name="info" size={14} />
  </button>
);

function TextTable(props: Drawn<NodeOf<"table">>) {
  const { node, view } = props;
  // The first row is the head. In a table without rows it is undefined, which is why it is read
  // with "?." below.
  const [head, ...rows] = node.children;
  return (
    <div data-slot="mdx-text-table">
      <table class="tolvo-table">
        <thead>
          <tr>
            <For each={head?.children}>
              {(cell) => (
                <th>
                  <MdxNodes nodes={cell.children} view={view} />
                </th>
              )}
            </For>
          </tr>
        </thead>
        <tbody>
          <For each={rows}>
            {(row) => (
              <tr>
                <For each={row.children}>
                  {(cell) => (
                    <td>
                      <MdxNodes nodes={cell.children} view={view} />
                    </td>
                  )}
                </For>
              </tr>
            )}
          </For>
        </tbody>
      </table>
    </div>
  );
}

/** Agents write these files: an address of another kind could do more than lead somewhere. */
const TextLink = (props: { readonly url: string; readonly children: JSX.Element }) => (
  <Show when={/^(https?|mailto):/i.test(props.url)} fallback={props.children}>
    <a
      class="tolvo-canon-link external-link"
      href={props.url}
      target="_blank"
      rel="noopener noreferrer"
    >
      {props.children}
    </a>
  </Show>
);

/** Where a template waits for a text of the agent. */
function Marker(props: { readonly text: string; readonly view: ViewDrawing }) {
  // Only the first match counts. Without one, marker is undefined and so is name, which leads to
  // the fallback.
  const [marker] = Array.from(props.text.matchAll(markerPattern));
  // The whole match is skipped, then come the groups: "placeholder:suite Écrivez la suite." gives
  // the name "suite" and the rest as its prompt.
  const [, name, prompt = ""] = marker ?? [];
  // Outside a template, or when the text isn't a marker, what stands between the braces is looked
  // up by name among the values.
  return (
    <Show
      when={name && props.view.header.type === "template"}
      fallback={valueNamed(props.text.slice(1, -1), props.view.values())}
    >
      <div class="tolvo-canon-alert" data-slot="mdx-marker" data-tone="warning">
        <TolvoTag variant="warning">{`placeholder:${name}`}</TolvoTag>
        <pre>{prompt.trim()}</pre>
      </div>
    </Show>
  );
}

/** An attribute follows what its `{{name}}` stand for; a source fills in its own. */
function liveAttributes(node: MdxElement, { values }: ViewDrawing) {
  const written = attributesOf(node);
  // Filling these in here would put the view's values where the source means to put its own.
  if (node.name === "Source") return written;
  // An attribute with "{{" becomes a getter, so every read fills it from the values of that moment
  // and what is drawn follows them. Spreading the result into a plain object would call the
  // getters once and freeze their texts. "enumerable" has to be said, since defineProperties
  // otherwise hides the attributes from Object.entries and from spreading.
  const live = Object.entries(written).map(([name, value]) => {
    const get = () => fill(value, values());
    return [name, value.includes("{{") ? { enumerable: true, get } : { enumerable: true, value }];
  });
  return Object.defineProperties({}, Object.fromEntries(live)) as typeof written;
}

/**
 * Only the books tell which columns there are; what a tool answers has those that say something, and what
 * the agent received was meant for one source of the view.
 */
const unknownColumns = (
  tag: string,
  attributes: Readonly<Record<string, string>>,
  source: MdxSourceData | undefined,
) =>
  source && source.scopeInfo()?.kind !== "agent-snapshot" && Object.keys(source.kinds()).length > 0
    ? columnFault(tag, attributes, source.columns())
    : undefined;

function Tag(props: Drawn<MdxElement>) {
  const { node, view } = props;
  // These two can hold loose text next to blocks, so their children go through inParagraphs. Other
  // tags get theirs as they are.
  const isFrame = node.name === "Col" || node.name === "Center";
  const inner = () => (
    <MdxNodes nodes={isFrame ? inParagraphs(node.children) : node.children} view={view} />
  );
  // A fragment, <>…</>, has no name and is nothing but its children.
  if (!node.name) return inner();
  const tag = tags.get(node.name);
  if (!tag) {
    return (
      <Alert icon="triangle-alert" tone="warning" title="Composant inconnu">
        {`<${node.name}>`}
      </Alert>
    );
  }
  // One that fails leaves the others alone.
  const failed = (error: unknown) => (
    <Alert icon="triangle-alert" tone="critical" title={`<${node.name}> ne peut pas être affiché`}>
      {errorText(error)}
    </Alert>
  );
  const attributes = liveAttributes(node, view);
  // The source around this tag, if there is one. For a Source tag that is the outer one, not
  // itself.
  const source = useOptionalSource();
  // The tag has to be called in here: an error thrown while it draws is caught only inside the
  // boundary. A warning about columns stands above the tag and doesn't keep it from being drawn.
  return (
    <ErrorBoundary fallback={failed}>
      <Show when={unknownColumns(node.name, attributes, source)}>
        {(reason) => (
          <Alert icon="triangle-alert" tone="warning" title={`<${node.name}>`}>
            {capitalise(reason())}
          </Alert>
        )}
      </Show>
      {tag({ element: node, attributes, inner, view })}
    </ErrorBoundary>
  );
}
