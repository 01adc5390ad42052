import '../account/profile-controller.ts';
import '../bookings/booking-controller.ts';
import '../chat/chat-controller.ts';
import '../chat/chat-helper.ts';
import '../chat/in-app-notification.ts';
import '../chat/notes/notes-controller.ts';
import '../components/map/map-helper.ts';
import '../costs/cost-controller.ts';
import '../itemform/item-form-controller.ts';
import '../items/check-lists.ts';
import '../items/end-of-use.ts';
import '../items/home-list.ts';
import '../market/promotions/ads-controller.ts';
import '../movement/movement-controller.ts';
import '../movement/trips/tracking-controller.ts';
import '../shell/menu-toolbar.ts';
import '../users/contacts.ts';
import '../users/item-users-controller.ts';
import './statistics.ts';
import '../users/share-links.ts';
import '../users/user-groups-controller.ts';

// What only a logged-in user needs, but needs from the first moment on: the home list, and the controllers that others
// call by name.
