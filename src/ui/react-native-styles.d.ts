import 'react-native';

// Style entries that the page draws and the published types lack.
declare module 'react-native' {
  interface ViewStyle {
    outlineColor?: string;
    outlineOffset?: number;
    outlineStyle?: 'solid' | 'dashed' | 'dotted' | 'none';
    outlineWidth?: number;
    boxShadow?: string;
    backgroundImage?: string;
    /** How far from its edges a scroller brings what has focus. */
    scrollPadding?: number;
    scrollPaddingTop?: number;
    scrollPaddingBottom?: number;
    transitionProperty?: string;
    transitionDuration?: string;
    transitionTimingFunction?: string;
  }
  interface TextStyle {
    /** Hides each letter. */
    WebkitTextSecurity?: 'disc';
  }
}
