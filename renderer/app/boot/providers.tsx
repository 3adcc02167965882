/*
 * Nests the contexts that the screens of a window share. The error boundary lies inside the theme
 * and the language, so the error page can use both, and outside the query client and the dialogs,
 * which go away with the screens that failed. Each applied theme also passes its mode on to the
 * title bar.
 */
import { MetaProvider } from "@solidjs/meta";
import { QueryClient, QueryClientProvider } from "@tanstack/solid-query";
import { ErrorBoundary, type ParentProps } from "solid-js";
import { LanguageProvider, UiI18nBridge } from "../../foundation/language/context";
import type { Locale } from "../../foundation/language/locales";
import { DialogProvider } from "../../kit/dialog/stack";
import { Font } from "../../kit/fonts/font";
import { ThemeProvider } from "../../theme/context";
import { ErrorPage } from "../error-page/error-page";

export function QueryProvider(props: ParentProps) {
  // The body of a component runs once per mount: updates keep this client, and a new mount starts
  // with an empty cache.
  const client = new QueryClient();
  return <QueryClientProvider client={client}>{props.children}</QueryClientProvider>;
}

/** What every screen of a window stands on, the error page included. */
export function AppBaseProviders(props: ParentProps<{ locale?: Locale }>) {
  return (
    <MetaProvider>
      <Font />
      <ThemeProvider
        defaultTheme="tolvo"
        onThemeApplied={(_theme, mode) => void window.api.setTitlebar({ mode })}
      >
        <LanguageProvider locale={props.locale}>
          <UiI18nBridge>
            <ErrorBoundary fallback={(error) => <ErrorPage error={error} />}>
              <QueryProvider>
                <DialogProvider>{props.children}</DialogProvider>
              </QueryProvider>
            </ErrorBoundary>
          </UiI18nBridge>
        </LanguageProvider>
      </ThemeProvider>
    </MetaProvider>
  );
}
