/** The release channel that these pages were built for. */
export const channel: string = import.meta.env.VITE_CHANNEL ?? "prod";
