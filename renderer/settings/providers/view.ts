/** The dialogs in which a provider is chosen, connected or declared; they lead into each other. */
export type ProviderView =
  | { readonly kind: "select" }
  | { readonly kind: "connect"; readonly provider: string }
  /** `back` is where the arrow leads. */
  | { readonly kind: "custom"; readonly back: "close" | "select" };

export interface ProviderViewProps {
  open: (view: ProviderView) => void;
}
