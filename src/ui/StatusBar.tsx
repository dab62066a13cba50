/** The bar above the page, which the browser or the window draws; on a dark colour it writes in light. */
export function StatusBar({ backgroundColor }: { backgroundColor: string }) {
  return <meta name="theme-color" content={backgroundColor} />;
}
