import { useEffect, useState } from 'react';
import {
  createTvFocusAfterScrollController,
  type TvFocusAfterScrollController,
} from './createTvFocusAfterScrollController';

/** The same controller for as long as the screen lives; its attempts end with the screen. */
export function useTVFocusAfterScrollController(): TvFocusAfterScrollController {
  const [controller] = useState(createTvFocusAfterScrollController);
  useEffect(() => controller.cancelFocus, [controller]);
  return controller;
}
