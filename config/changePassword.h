// The person who is logged on changes the password: asks for the old one, then twice for the new one.
#pragma once

void changePassword();
