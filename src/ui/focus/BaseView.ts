import type { ComponentType, Ref } from 'react';
import { type ViewProps as PlainViewProps, View } from 'react-native';
import type { TvElement, TvFocusProps } from './tvProps';

export type ViewProps = Omit<PlainViewProps, keyof TvFocusProps> &
  TvFocusProps & { ref?: Ref<TvElement>; inert?: boolean; tabIndex?: 0 | -1 };

/** The box that all views here are drawn with. It knows nothing of the TV properties and ignores them. */
export const BaseView = View as unknown as ComponentType<ViewProps>;
