/*
 * Shows a fixed text through `showPage`, with nothing to load first.
 */
import { showPage } from './page';

void showPage(() => 'OV_Settings');
