export { askToConfirm } from '../data/confirmations';
