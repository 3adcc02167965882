/** What a piece means, written to `data-tone`; the style sheets give each its colour. */
export type Tone = "neutral" | "success" | "warning" | "critical" | "info" | "skipped" | "planned";
