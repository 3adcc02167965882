import type { FilePart, Part, PromptPart as SentPart } from "../../../platform/agent-server/client";
import { absolutePath } from "../../state/files/paths";
import type { PromptContextItem } from "../../state/prompt/context-items";
import { type FileSelection, type Prompt, promptText } from "../../state/prompt/parts";
import { Identifier } from "../../sync/records/identifier";
import { getFilename } from "../../sync/requests/path-names";
import { createCommentMetadata, formatCommentNote, parseCommentMentions } from "./comment-notes";
import { fileAddress } from "./file-address";

/** One part of a user message; its id is the page's, so that it is known again when it comes back. */
type RequestPart = SentPart & { readonly id: string };

interface RequestInput {
  readonly prompt: Prompt;
  readonly context: readonly PromptContextItem[];
  readonly sessionID: string;
  readonly messageID: string;
  readonly sessionDirectory: string;
}

/** The parts that go to the agent server, and the same as the page shows them until it answers. */
export function buildRequestParts(input: RequestInput) {
  const { prompt, context, sessionID, messageID, sessionDirectory } = input;
  const newID = () => Identifier.ascending("part");

  function filePart(path: string, selection?: FileSelection, text?: TextRange): RequestPart {
    const whole = absolutePath(sessionDirectory, path);
    return {
      id: newID(),
      type: "file",
      mime: "text/plain",
      url: fileAddress(whole, selection),
      filename: getFilename(path),
      ...(text && { source: { type: "file", text, path: whole } }),
    };
  }
  const addressOf = (path: string, selection?: FileSelection) =>
    fileAddress(absolutePath(sessionDirectory, path), selection);

  const text: RequestPart = { id: newID(), type: "text", text: promptText(prompt) };
  const pills = placedPills(prompt);
  const files = pills.flatMap(({ part, range }) =>
    part.type === "file" ? [filePart(part.path, part.selection, range)] : [],
  );
  const agents = pills.flatMap(({ part, range }): RequestPart[] =>
    part.type === "agent" ? [{ id: newID(), type: "agent", name: part.name, source: range }] : [],
  );

  const known = new Set(files.map((file) => "url" in file && file.url));
  /** Whether nothing has named the file or its lines yet; from now on something has. */
  const isNew = (address: string) => !known.has(address) && Boolean(known.add(address));

  const attached = context.flatMap((item): RequestPart[] => {
    const { path, selection } = item;
    const comment = item.comment?.trim();
    const unnamed = isNew(addressOf(path, selection));
    if (!comment) return unnamed ? [filePart(path, selection)] : [];
    const file = filePart(path, selection);
    const mentions = parseCommentMentions(comment)
      .filter((mentioned) => isNew(addressOf(mentioned)))
      .map((mentioned) => filePart(mentioned));
    const note: RequestPart = {
      id: newID(),
      type: "text",
      text: formatCommentNote({ path, comment, ...(selection && { selection }) }),
      synthetic: true,
      metadata: createCommentMetadata(item),
    };
    return [note, file, ...mentions];
  });

  const images = prompt.flatMap((part): RequestPart[] =>
    part.type === "image"
      ? [{ id: newID(), type: "file", mime: part.mime, url: part.dataUrl, filename: part.filename }]
      : [],
  );

  const requestParts = [text, ...files, ...attached, ...agents, ...images];
  const optimisticParts = requestParts.map((part): Part => ({ ...part, sessionID, messageID }));
  return { requestParts, optimisticParts };
}

type TextRange = NonNullable<FilePart["source"]>["text"];

/** The pills with their places; those stored in the parts may be older than the text before them. */
function placedPills(prompt: Prompt) {
  let end = 0;
  return prompt.flatMap((part) => {
    if (part.type === "image") return [];
    const start = end;
    end += part.content.length;
    return part.type === "text" ? [] : [{ part, range: { value: part.content, start, end } }];
  });
}
