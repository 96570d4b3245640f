// The program answers here with the addresses of its services. Whoever finds this file instead is in a plain browser.
