/*
 * Collects the text, reasoning and tool calls of one streamed answer and gives them as the content
 * of an assistant message. Pieces stand in the order in which they began. The map holds the texts
 * that still grow, as the same objects that stand in the list, so appending through the map
 * changes the list too.
 */
import type { AssistantContent, StreamPart } from "../providers/language-model";

type Marks = Extract<StreamPart, { type: "text-start" }>["providerMetadata"];
type Streamed = { type: "text" | "reasoning"; text: string; marks: Marks };
type Called = { type: "call"; id: string; name: string; input: object; marks: Marks };

/**
 * The model's own message, put together while it streams in. Providers mark its pieces, and want
 * them back with these marks while the same work goes on.
 */
export class OwnMessage {
  private readonly pieces: (Streamed | Called)[] = [];
  private readonly open = new Map<string, Streamed>();

  write(type: Streamed["type"], id: string, text: string, marks: Marks): void {
    const key = `${type} ${id}`;
    let piece = this.open.get(key);
    if (!piece) {
      piece = { type, text: "", marks };
      this.open.set(key, piece);
      this.pieces.push(piece);
    }
    piece.text += text;
    // Later marks replace the earlier ones whole; a chunk without marks leaves them.
    piece.marks = marks ?? piece.marks;
  }

  end(type: Streamed["type"], id: string, marks: Marks): void {
    // The empty write takes in the closing marks, and makes a piece even where no text came. With
    // the key gone, the same id begins a new piece.
    this.write(type, id, "", marks);
    this.open.delete(`${type} ${id}`);
  }

  call(id: string, name: string, input: object, marks: Marks): void {
    this.pieces.push({ type: "call", id, name, input, marks });
  }

  get content(): AssistantContent {
    return this.pieces.flatMap((piece): AssistantContent => {
      const options = piece.marks && { providerOptions: piece.marks };
      if (piece.type === "call") {
        const { id: toolCallId, name: toolName, input } = piece;
        return [{ type: "tool-call", toolCallId, toolName, input, ...options }];
      }
      const { type, text } = piece;
      // Blank text is left out together with its marks, but blank reasoning stays.
      return type === "text" && !text.trim() ? [] : [{ type, text, ...options }];
    });
  }
}
