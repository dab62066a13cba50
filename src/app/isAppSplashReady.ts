export interface SplashReadiness {
  theme: boolean;
  navigation: boolean;
  /** The root view has its size. */
  surface: boolean;
}

export function isAppSplashReady({ theme, navigation, surface }: SplashReadiness): boolean {
  return theme && navigation && surface;
}
