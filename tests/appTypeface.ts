import { loadTypeface } from '../src/ui/typeface';

// What fits into its place is measured in the letters of the app: each computer has others of its own.
await loadTypeface();
